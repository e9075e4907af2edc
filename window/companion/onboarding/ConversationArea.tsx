/*
 * Shows the onboarding conversation and takes the user's typed replies and answers to questions.
 * It draws from the state it is given and sends the user's actions to the talk; the choices in an
 * open question are the one thing it remembers itself. A typed reply moves from the input field to
 * the talk's queue, where it stays visible until it is sent.
 */
import { type FormEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { OnboardingQuestion } from "../../../contract";
import { useTranslation } from "../../i18n";
import { useFollowBottom } from "../../kit";
import { SpokenText } from "../SpokenText";
import { activeModels } from "../session/activeModels";
import type { OnboardingTalk, TalkState } from "./OnboardingTalk";
import styles from "./RealtimeOnboarding.module.css";

interface ConversationAreaProps {
  talk: OnboardingTalk;
  state: TalkState;
  /**
   * the text of the input field; the parent keeps it while a question about the microphone replaces this view
   */
  text: string;
  setText(text: string): void;
}

export function ConversationArea({ talk, state, text, setText }: ConversationAreaProps) {
  const { t } = useTranslation();
  const { conversationId, log, livePartial, queued, micState, inputMode, question } = state;
  const field = useRef<HTMLInputElement>(null);
  const { ref, onScroll, snapToBottom } = useFollowBottom<HTMLDivElement>(24);
  // Without a dependency list this runs after each render, before the browser paints. An agent's
  // entry grows in place, so the number of entries wouldn't tell when to scroll.
  useLayoutEffect(snapToBottom);
  // The dots go as soon as the agent's text begins, even if micState is still thinking. An empty
  // log counts as waiting, so they also show before the first words.
  const isThinking = state.isSettingUp || (micState === "thinking" && log.at(-1)?.role !== "agent");
  useEffect(() => {
    // The field is disabled until there is a conversation, and a disabled field can't take the
    // focus, so the effect depends on the id too.
    if (conversationId && inputMode === "type") field.current?.focus();
  }, [conversationId, inputMode]);

  const agent = state.companionName ?? t("common:companion.onboarding.assistant");
  // The live partial is passed a fixed id as its key, so one paragraph is updated while the user
  // speaks. An undefined isPartial leaves the attribute out.
  const entry = (id: string, role: "user" | "agent", words: string, isPartial?: true) => (
    <p key={id} data-role={role} data-partial={isPartial}>
      <small>{role === "user" ? t("common:companion.onboarding.you") : agent}</small>
      {role === "agent" ? <SpokenText text={words} /> : words}
    </p>
  );
  function send(event: FormEvent): void {
    event.preventDefault();
    if (!text.trim()) return;
    // The talk sends this at once or queues it until the agent's turn ends, so the field can be
    // cleared without waiting.
    talk.submit(text.trim());
    setText("");
  }

  // The queued texts come after the dots, because they wait for the agent's current turn to end.
  // The question chips have the call's id as their key, so a new call starts with no choices.
  return (
    <>
      <div ref={ref} role="log" className={styles.log} onScroll={onScroll}>
        {log.map(({ id, role, text }) => entry(id, role, text))}
        {livePartial && entry("partial", "user", livePartial, true)}
        {isThinking && (
          <span
            role="img"
            className={styles.dots}
            aria-label={t("common:companion.onboarding.thinking", { name: agent })}
          >
            •••
          </span>
        )}
        {queued.map(({ id, text }) => entry(id, "user", text, true))}
        {queued.length > 0 && (
          <button type="button" className={styles.sendNow} onClick={() => talk.interrupt()}>
            {t("common:companion.onboarding.sendNow")}
          </button>
        )}
      </div>
      {question && (
        <QuestionChips
          key={question.callId}
          questions={question.questions}
          onSubmit={(answers) => talk.answerQuestion(answers)}
        />
      )}
      <p className={styles.hint} aria-live="polite">
        {!conversationId && !state.startError && (
          <span className={styles.connecting}>
            {t("common:companion.onboarding.connecting", { provider: activeModels().mainPreset?.provider })}
          </span>
        )}
        {inputMode === "speak" &&
          (micState === "listening" || micState === "speaking") &&
          t(`common:companion.onboarding.${micState}`)}
      </p>
      <form className={styles.typing} onSubmit={send}>
        <input
          ref={field}
          value={text}
          disabled={!conversationId}
          aria-label={t("common:companion.onboarding.reply")}
          placeholder={`${t("common:companion.onboarding.reply")}…`}
          onChange={({ target }) => setText(target.value)}
        />
        <button type="submit" className={styles.primary} disabled={!conversationId || !text.trim()}>
          {t("common:buttons.send")}
        </button>
      </form>
    </>
  );
}

interface QuestionChipsProps {
  questions: OnboardingQuestion[];
  onSubmit(answers: { question: string; answer: string }[]): void;
}

function QuestionChips({ questions, onSubmit }: QuestionChipsProps) {
  const { t } = useTranslation();
  // Maps a question's position to the chosen label. Another click replaces the label, and no entry
  // is removed, so counting keys is enough: with two questions and one answered, 1 < 2 keeps the
  // submit button disabled.
  const [chosen, setChosen] = useState<Record<number, string>>({});
  return (
    <fieldset className={styles.chips} aria-label={t("common:companion.onboarding.questions")}>
      {questions.map(({ question, options }, at) => (
        <div key={question} className={styles.buttons}>
          <p>{question}</p>
          {options.map(({ label, description }) => (
            <button
              key={label}
              type="button"
              aria-pressed={chosen[at] === label}
              onClick={() => setChosen({ ...chosen, [at]: label })}
            >
              {description ? `${label} — ${description}` : label}
            </button>
          ))}
        </div>
      ))}
      <button
        type="button"
        className={styles.primary}
        disabled={Object.keys(chosen).length < questions.length}
        onClick={() => onSubmit(questions.map(({ question }, at) => ({ question, answer: chosen[at] })))}
      >
        {t("common:buttons.submit")}
      </button>
    </fieldset>
  );
}
