/*
 * Offers buttons below a reply that was cut short, chosen by its error text: compacting the chat,
 * opening the settings, continuing or making an error report. The first two only raise an event,
 * while continuing sends a message to the chat. Errors of a subscription rule out both continuing
 * and the report. The continue button keeps its own state, so that it works once and then goes
 * away.
 */
import { useRef, useState } from "react";
import { raise } from "../../bridge";
import { classifySubscriptionError, isVerbatimErrorText } from "../../context";
import { getErrorMessage, hostOffers, LogCategory, logger } from "../../core";
import { deliverUserMessage } from "../../engine";
import { useTranslation } from "../../i18n";
import { BugIcon, FoldIcon, PlayIcon, SettingsIcon } from "../../kit";
import { useErrorReportStore } from "../reports/errorReportStore";
import styles from "./ResponseFootnote.module.css";
import { isContextOverflowNotice } from "./replyFacts";

interface FootnoteRecoveryActionsProps {
  sessionId: string;
  errorMsg?: string;
  /**
   * Disables the continue button but doesn't hide it.
   */
  isGenerating: boolean;
  isLatestMessage: boolean;
}

/** What the user can do about a reply that was cut short. */
export function FootnoteRecoveryActions(props: FootnoteRecoveryActionsProps) {
  const { sessionId, errorMsg } = props;
  const { t } = useTranslation();
  // Whatever kind of subscription error is found counts. A missing error is classified as empty
  // text.
  const isOfSubscription = classifySubscriptionError(errorMsg ?? "") !== null;
  return (
    <span className={styles.actions}>
      {isContextOverflowNotice(errorMsg) && (
        <button
          type="button"
          className={styles.action}
          data-testid="response-failure-compact"
          onClick={() => raise("chat:compact", { sessionId })}
        >
          <FoldIcon size={13} />
          {t("chat:input.summarize.compact")}
        </button>
      )}
      {isVerbatimErrorText(errorMsg ?? "") && (
        <button
          type="button"
          className={styles.action}
          onClick={() => raise("open-settings", { tab: "llm_providers" })}
        >
          <SettingsIcon size={13} />
          {t("common:buttons.openSettings")}
        </button>
      )}
      {props.isLatestMessage && !isOfSubscription && <ContinueButton {...props} />}
      {!isOfSubscription && (
        <button
          type="button"
          className={styles.action}
          onClick={() => void useErrorReportStore.getState().open(sessionId)}
        >
          <BugIcon size={13} />
          {t(hostOffers("reports") ? "chat:footnote.sendReport" : "common:bugReport.local.save")}
        </button>
      )}
    </span>
  );
}

/** Disappears after the first click, since a second click would send a second message. */
function ContinueButton({ sessionId, isGenerating }: FootnoteRecoveryActionsProps) {
  const { t } = useTranslation();
  // A ref changes at once, whereas a second click before the next render would still see the old
  // `phase`.
  const wasUsed = useRef(false);
  // While `leaving`, the button is disabled but still in the page, so that its slot can play a
  // transition. The end of that transition leads to `gone`.
  const [phase, setPhase] = useState<"here" | "leaving" | "gone">("here");
  if (phase === "gone") return null;

  const proceed = () => {
    if (wasUsed.current) return;
    wasUsed.current = true;
    setPhase("leaving");
    // Not awaited, so the button starts to leave right away. A rejection has to be caught here, as
    // nothing else would handle it.
    deliverUserMessage(sessionId, t("chat:footnote.continueMessage")).catch((error) =>
      logger.error(
        LogCategory.CHAT,
        "[ResponseFootnote] continue delivery failed: {}",
        getErrorMessage(error),
      ),
    );
  };
  // Transitions of the button bubble up to this slot, so the end of one counts only while leaving.
  return (
    <span
      className={styles.slot}
      data-leaving={phase === "leaving" || undefined}
      onTransitionEnd={() => phase === "leaving" && setPhase("gone")}
    >
      <button
        type="button"
        className={styles.action}
        data-testid="response-failure-continue"
        disabled={isGenerating || phase === "leaving"}
        onClick={proceed}
      >
        <PlayIcon size={13} />
        {t("chat:footnote.continue")}
      </button>
    </span>
  );
}
