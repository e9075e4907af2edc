/*
 * Renders a single question with its options or, if it has none, a field for free text. It holds
 * no answers itself: what is chosen or typed comes from the draft, and each change goes up through
 * the callbacks in `props`. Keys are handled on the surrounding area, where arrows move between
 * options and Enter confirms an answered question. The attributes `data-option` and `aria-checked`
 * on the option buttons carry part of this logic, because `ANSWER` and the key handlers look for
 * them.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import type { QuestionItem } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Badge, CheckIcon, DotIcon } from "../../kit";
import { AnswerField } from "../answering/AnswerField";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownPiece } from "../markdown/MarkdownPiece";
import styles from "./QuestionForm.module.css";
import { chosenLabels, isAnswered } from "./questionAnswers";
import { OTHER, type QuestionDraft } from "./questionDraftStore";

interface QuestionFormProps {
  question: QuestionItem;
  /**
   * The question's place in the dialog, under which the draft stores its answers.
   */
  index: number;
  draft: QuestionDraft;
  /** the user came from another question of the dialog */
  followsAnother: boolean;
  /** the first option will be chosen automatically */
  isRecommending: boolean;
  /**
   * Receives the whole new selection, not only the option clicked: a label or `OTHER` for a single
   * choice, and the complete list for a multiple one.
   */
  onChoose(value: string | string[]): void;
  onOtherText(text: string): void;
  onFreeText(text: string): void;
  /** called when the user confirms the answer with Enter */
  onEnter(event: KeyboardEvent): void;
}

/** Finds what takes the focus in a question: the field for a typed answer, else the chosen or the first option. */
export const ANSWER = "textarea, [data-option]:not(:has(~ textarea, ~ [aria-checked=true]))";

/**
 * While an input method is composing text, Enter accepts the composed characters and must not
 * confirm the answer.
 */
const isEnter = (event: KeyboardEvent) => event.key === "Enter" && !event.nativeEvent.isComposing;

export function QuestionForm(props: QuestionFormProps) {
  const { question, index, draft, followsAnother, onEnter } = props;
  const { t } = useTranslation();
  const { options = [], multiSelect } = question;
  const area = useRef<HTMLDivElement>(null);
  const chosen = chosenLabels(draft, index);

  // Moves the focus into the next question, since the previous one has disappeared with the focus.
  useEffect(() => {
    // The focus falls back to the body when the focused element is removed. If it is anywhere
    // else, such as on a tab that was just pressed, it stays there.
    if (followsAnother && document.activeElement === document.body)
      area.current?.querySelector<HTMLElement>(ANSWER)?.focus({ preventScroll: true });
  }, [followsAnother]);

  // Enter on an unanswered question has no effect here, and the event is passed on untouched.
  const confirm = (event: KeyboardEvent) => {
    if (isAnswered(question, draft, index)) onEnter(event);
  };
  // A single choice replaces the previous one. A multiple choice toggles and keeps the order of
  // choosing: from ["A", "C"], choosing "A" gives ["C"], and choosing "B" gives ["A", "C", "B"].
  // `OTHER` is treated like any label.
  const choose = (value: string) => {
    if (!multiSelect) return props.onChoose(value);
    props.onChoose(chosen.includes(value) ? chosen.filter((label) => label !== value) : [...chosen, value]);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles Enter for all elements inside
    <div
      ref={area}
      tabIndex={-1}
      className={styles.area}
      onKeyDown={(event) => {
        if (moveAmongOptions(event)) return;
        // Enter on an option that isn't chosen yet is left to the button, whose click chooses it.
        // Pressing Enter again, now on a chosen option, confirms.
        const isNewChoice = (event.target as HTMLElement).getAttribute("aria-checked") === "false";
        // Without options, the text field reports Enter through its own `onEnter`.
        if (isEnter(event) && !isNewChoice && options.length > 0) confirm(event);
      }}
    >
      <MarkdownContent className={styles.question}>
        <MarkdownPiece text={question.question} />
      </MarkdownContent>
      {options.length === 0 ? (
        <AnswerField
          data-testid="question-free-input"
          aria-label={question.question}
          placeholder={t("chat:question.answerPlaceholderEnter")}
          value={draft.freeTexts[index] ?? ""}
          onChange={(event) => props.onFreeText(event.target.value)}
          onEnter={confirm}
        />
      ) : (
        <div role={multiSelect ? "group" : "radiogroup"} className={styles.options}>
          {options.map(({ label, description }, place) => (
            <Option
              key={label}
              isChosen={chosen.includes(label)}
              isMulti={multiSelect}
              testId={`question-option-${place}`}
              onChoose={() => choose(label)}
              description={description}
            >
              {label}
              {place === 0 && props.isRecommending && (
                <Badge tone="info" className={styles.tag} data-testid="question-recommended-tag">
                  {t("chat:question.recommended")}
                </Badge>
              )}
            </Option>
          ))}
          <Option
            isChosen={chosen.includes(OTHER)}
            isMulti={multiSelect}
            testId="question-option-other"
            onChoose={() => choose(OTHER)}
          >
            {t("chat:question.other")}
          </Option>
          {chosen.includes(OTHER) && (
            <AnswerField
              autoFocus
              data-testid="question-other-input"
              aria-label={t("chat:question.other")}
              placeholder={t("chat:question.answerPlaceholder")}
              value={draft.otherTexts[index] ?? ""}
              onChange={(event) => props.onOtherText(event.target.value)}
              onEnter={confirm}
            />
          )}
        </div>
      )}
    </div>
  );
}

interface OptionProps {
  isChosen: boolean;
  /**
   * Decides between a checkbox and a radio button, both in role and in mark.
   */
  isMulti?: boolean;
  testId: string;
  description?: string;
  onChoose(): void;
  children: ReactNode;
}

/**
 * A real button, so the browser turns Enter and Space into clicks. `onChoose` also runs for an
 * option that is already chosen, and the caller decides what that means.
 */
const Option = ({ isChosen, isMulti, testId, description, onChoose, children }: OptionProps) => (
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles support `aria-checked`
  <button
    type="button"
    role={isMulti ? "checkbox" : "radio"}
    aria-checked={isChosen}
    data-option
    data-testid={testId}
    className={styles.option}
    onClick={onChoose}
  >
    <span className={styles.mark} aria-hidden="true">
      {isChosen && (isMulti ? <CheckIcon size={12} /> : <DotIcon size={8} fill="currentColor" />)}
    </span>
    <span>
      <span className={styles.label}>{children}</span>
      {description && <span className={styles.description}>{description}</span>}
    </span>
  </button>
);

/**
 * Other keys yield undefined here, which `moveAmongOptions` takes as not its concern.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** Moves the focus between options with the arrow keys. */
function moveAmongOptions(event: KeyboardEvent<HTMLElement>): boolean {
  const step = STEPS[event.key];
  const options = [...event.currentTarget.querySelectorAll<HTMLElement>("[data-option]")];
  // Is -1 when the key was pressed outside the options, for instance in the text field, where the
  // arrows must go on moving the caret.
  const at = options.indexOf(event.target as HTMLElement);
  if (!step || at < 0) return false;
  // Keeps the arrow key from scrolling as well.
  event.preventDefault();
  // Adding the length avoids a negative index and wraps at both ends. With four options, up from 0
  // gives (0 - 1 + 4) % 4 = 3, and down from 3 gives 8 % 4 = 0.
  options[(at + step + options.length) % options.length].focus();
  return true;
}
