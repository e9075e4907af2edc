/*
 * Shows one question at a time behind a row of tabs and hands over all answers together through
 * `onSubmit`. The answers live in the draft store under a key, and `QuestionForm` only reports
 * changes, which are written there and come back through the subscription. Choosing a single
 * option moves on after a short pause, Enter moves on at once and may submit, and the tabs and
 * buttons move freely. The remaining props go to `useAutoAnswer`, which is told of each choice,
 * typed text and move by tab or button.
 */
import { type KeyboardEvent, useEffect, useId, useLayoutEffect, useMemo, useRef } from "react";
import { flushSync } from "react-dom";
import type { QuestionAnswer, QuestionItem } from "../../../contract";
import { useTranslation } from "../../i18n";
import { viewOf } from "../../keyboard";
import { Button, CheckIcon } from "../../kit";
import { useAnswerFocus } from "../answering/useAnswerFocus";
import { AutoAnswerLine } from "./AutoAnswerLine";
import styles from "./QuestionDialog.module.css";
import { ANSWER, QuestionForm } from "./QuestionForm";
import { isAnswered, nextStep, toAnswers } from "./questionAnswers";
import { createQuestionDraft, OTHER, useQuestionDraftStore } from "./questionDraftStore";
import { useAutoAnswer } from "./useAutoAnswer";

/**
 * The three auto-answer props are collected by the rest parameter and passed to `useAutoAnswer` as
 * they are. Without a `draftKey`, the draft lasts only as long as the dialog.
 */
export interface QuestionDialogProps {
  questions: QuestionItem[];
  onSubmit(answers: QuestionAnswer[]): void;
  /** stores unfinished answers under this key, so that they survive the dialog */
  draftKey?: string;
  /** epoch milliseconds */
  autoAnswerDeadline?: number;
  isAutoAnswerCancelled?: boolean;
  autoAnswerRequestId?: string;
}

/** How long a chosen answer stays visible before the next question appears. */
const ADVANCE_MS = 150;

/** The agent's questions, with one tab each. */
export function QuestionDialog({ questions, onSubmit, draftKey, ...auto }: QuestionDialogProps) {
  const { t } = useTranslation();
  // Serves as the key when the caller gives none. It is unique to this instance, so two such
  // dialogs never share a draft.
  const ownKey = useId();
  const key = draftKey ?? ownKey;
  // Taken without subscribing, which is enough for calling the store's methods. `getDraft` still
  // reads the current state when it is called.
  const store = useQuestionDraftStore.getState();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key begins with a new draft
  const firstDraft = useMemo(() => createQuestionDraft(questions), [key]);
  // The subscription covers this key's draft only, so edits in other dialogs don't render this one
  // again. `firstDraft` fills in for the render before the effect below has stored it.
  const draft = useQuestionDraftStore(({ drafts }) => drafts[key]) ?? firstDraft;
  const { timeLeft, noteInteraction } = useAutoAnswer(auto);
  const dialog = useRef<HTMLDivElement>(null);
  const { leadBack, announcement } = useAnswerFocus(dialog, ANSWER, t("chat:toolCall.questionHeader"));
  // Stays false until the user moves within the dialog, so that its mere appearance neither
  // scrolls the view nor takes the focus.
  const hasMoved = useRef(false);
  const advancing = useRef<ReturnType<typeof setTimeout>>(undefined);

  // The store ignores edits for a key without a draft, so the draft must be there before the user
  // can act. `ensureDraft` leaves an existing one alone, which is how begun answers return.
  // Cleanup removes only drafts under the dialog's own key, since nobody could find them again.
  useLayoutEffect(() => {
    useQuestionDraftStore.getState().ensureDraft(key, firstDraft);
    return () => {
      if (!draftKey) useQuestionDraftStore.getState().clearDraft(key);
    };
  }, [key, draftKey, firstDraft]);
  // A pending advance must not run once the dialog is gone.
  useEffect(() => () => clearTimeout(advancing.current), []);
  // The question to which the user moves can be taller, and would lose the focus if it were cut off.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when another question is shown
  useLayoutEffect(() => {
    if (hasMoved.current && !viewOf(dialog.current).end) dialog.current?.scrollIntoView({ block: "nearest" });
  }, [draft.activeTab]);

  // Stands after all hooks, because React needs the same hooks in each render. Below this point
  // there is at least one question, so `questions[shown]` exists.
  if (questions.length === 0)
    return (
      <div className={styles.dialog} data-testid="question-dialog">
        <p className={styles.none}>{t("chat:question.noQuestion")}</p>
      </div>
    );

  // A stored tab can lie beyond the current list: with `activeTab` 3 and two questions, tab 1 is
  // shown.
  const shown = Math.min(draft.activeTab, questions.length - 1);
  const isLast = shown === questions.length - 1;
  const answered = questions.filter((question, index) => isAnswered(question, draft, index)).length;
  const isComplete = answered === questions.length;

  // `flushSync` renders the new question before the next line searches the dialog. Without it,
  // `ANSWER` would still find an element of the previous form, which is about to disappear.
  const show = (index: number, { detail }: { detail: number }) => {
    hasMoved.current = true;
    noteInteraction();
    flushSync(() => store.setActiveTab(key, index));
    // After a click with the mouse, the user can type the answer at once. A click by keyboard has the count 0.
    if (detail > 0) dialog.current?.querySelector<HTMLElement>(ANSWER)?.focus({ preventScroll: true });
  };
  const submit = () => onSubmit(toAnswers(questions, draft));
  /** Shows the next question. The draft is read again, since the user has only just chosen an answer. */
  const advance = (from: number, { maySubmit }: { maySubmit: boolean }) => {
    const latest = store.getDraft(key) ?? draft;
    // An undefined step leaves the user where they are: this is the last question and an earlier
    // one is still open.
    const step = nextStep(questions, latest, from);
    hasMoved.current = true;
    if (typeof step === "number") store.setActiveTab(key, step);
    else if (step === "submit" && maySubmit) onSubmit(toAnswers(questions, latest));
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div
      ref={dialog}
      role="group"
      data-asks
      aria-label={questions[shown].question}
      onKeyDownCapture={leadBack}
      className={styles.dialog}
      data-testid="question-dialog"
    >
      {announcement}
      <div className={styles.tabs} role="tablist">
        {questions.map((question, index) => (
          <button
            type="button"
            role="tab"
            // biome-ignore lint/suspicious/noArrayIndexKey: questions keep their places
            key={index}
            aria-selected={index === shown}
            className={styles.tab}
            data-answered={(index !== shown && isAnswered(question, draft, index)) || undefined}
            data-testid={`question-tab-${index}`}
            onClick={(event) => show(index, event)}
          >
            {index !== shown && isAnswered(question, draft, index) && <CheckIcon size={12} />}
            {question.header || `Q${index + 1}`}
          </button>
        ))}
      </div>
      <QuestionForm
        key={shown}
        question={questions[shown]}
        index={shown}
        draft={draft}
        followsAnother={hasMoved.current}
        isRecommending={auto.autoAnswerDeadline !== undefined}
        onChoose={(value) => {
          noteInteraction();
          store.setSelection(key, shown, value);
          // These choices don't finish the question: a list can still grow, and an answer of the
          // user's own has yet to be typed.
          if (Array.isArray(value) || value === OTHER) return;
          // Another label chosen within the pause starts it anew, so the two choices cause one
          // move.
          clearTimeout(advancing.current);
          // `maySubmit` is false, so choosing the last missing answer never sends the answers.
          // That takes Enter or the submit button.
          advancing.current = setTimeout(() => advance(shown, { maySubmit: false }), ADVANCE_MS);
        }}
        onOtherText={(text) => {
          noteInteraction();
          store.setOtherText(key, shown, text);
        }}
        onFreeText={(text) => {
          noteInteraction();
          store.setFreeText(key, shown, text);
        }}
        onEnter={(event: KeyboardEvent) => {
          // Prevents the key's default effect, such as a click on the focused option, which would
          // choose it again or, in a multiple choice, remove it.
          event.preventDefault();
          // Keeps an Enter that a text field has already confirmed from reaching the form's own
          // key handler and confirming a second time.
          event.stopPropagation();
          advance(shown, { maySubmit: true });
        }}
      />
      <div className={styles.bar}>
        {questions.length > 1 && (
          <>
            <Button
              variant="quiet"
              disabled={shown === 0}
              data-testid="question-back"
              onClick={(event) => show(shown - 1, event)}
            >
              {t("common:buttons.back")}
            </Button>
            <span className={styles.progress}>
              {t("chat:questionDialog.progress", { count: answered, total: questions.length })}
            </span>
          </>
        )}
        <AutoAnswerLine timeLeft={timeLeft} onInteraction={noteInteraction} />
        <span className={styles.end}>
          {isLast ? (
            <Button variant="primary" disabled={!isComplete} data-testid="question-submit" onClick={submit}>
              {questions.length > 1 ? t("chat:question.submitAll") : t("common:buttons.submit")}
            </Button>
          ) : (
            <Button data-testid="question-next" onClick={(event) => show(shown + 1, event)}>
              {t("common:buttons.next")}
            </Button>
          )}
        </span>
      </div>
    </div>
  );
}
