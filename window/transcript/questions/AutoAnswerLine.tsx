/*
 * Renders one line of a question dialog about automatic answering: an offer to turn it on, a
 * notice that it is happening now, a countdown, or nothing. The caller supplies the remaining
 * time, while the switch itself lives in the global store, so it isn't tied to a single dialog.
 * The checks run in order, and the offer to turn it on comes before any countdown.
 */
import { PermissionMode } from "../../../contract";
import { useGlobalStore } from "../../core";
import { useTranslation } from "../../i18n";
import { TimerIcon } from "../../kit";
import { useSessionPermissionModeSelector } from "../chatContext/chatSelectors";
import { formatCountdown } from "../format/durations";
import styles from "./QuestionDialog.module.css";

interface AutoAnswerLineProps {
  /**
   * Undefined means that no countdown applies, whereas 0 means that it has run out.
   */
  timeLeft: number | undefined;
  onInteraction(): void;
}

/** Shows when a question will be answered automatically, with a switch for that. */
export function AutoAnswerLine({ timeLeft, onInteraction }: AutoAnswerLineProps) {
  const { t } = useTranslation();
  const isOn = useGlobalStore((state) => state.autoAnswerQuestionsInTakeTheWheel);
  const setOn = useGlobalStore((state) => state.setAutoAnswerQuestionsInTakeTheWheel);
  const mode = useSessionPermissionModeSelector(PermissionMode.AskBeforeEdits);

  // The offer appears in this mode only. With the switch off in another mode, `timeLeft` alone
  // decides what is shown.
  if (!isOn && mode === PermissionMode.EverythingYes)
    return (
      <span className={styles.auto} data-testid="question-auto-answer-disabled">
        {t("chat:question.autoAnswerDisabled")}{" "}
        <button
          type="button"
          className={styles.link}
          data-testid="question-auto-answer-enable"
          onClick={() => setOn(true)}
        >
          {t("chat:question.autoAnswerEnable")}
        </button>
      </span>
    );
  if (timeLeft === undefined) return null;
  // Compared strictly, since undefined and 0 lead to different results.
  if (timeLeft === 0)
    return (
      <span className={styles.auto} data-testid="question-auto-answer-firing">
        <TimerIcon size={12} /> {t("chat:question.autoAnswerFiring")}
      </span>
    );
  return (
    <span className={styles.auto}>
      <span data-testid="question-auto-answer-countdown">
        <TimerIcon size={12} /> {t("chat:question.autoAnswerCountdown", { time: formatCountdown(timeLeft) })}
      </span>
      <span className={styles.hint}>
        {t("chat:question.autoAnswerHint")}{" "}
        <button
          type="button"
          className={styles.link}
          data-testid="question-auto-answer-disable"
          onClick={() => {
            // Turning the switch off also counts as an interaction with this question, so the
            // caller hears of it first.
            onInteraction();
            setOn(false);
          }}
        >
          {t("chat:question.autoAnswerDisable")}
        </button>
      </span>
    </span>
  );
}
