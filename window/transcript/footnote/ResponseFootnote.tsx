/*
 * Shows the line below a reply, with its time, cost and tokens, and after a failure the reason and
 * the recovery buttons. `ResponseFootnote` reads the message and the chat's state from the stores
 * and decides whether the reply stands alone, continues in another one or has failed. It then
 * hands the message data to small components that each render one piece. The failure part is built
 * once and used in both layouts: alone for a continued reply, or within the full line.
 */
import type { MouseEvent, ReactNode } from "react";
import type { AssistantMessageData } from "../../../contract";
import { isLocalPreset, isLocalProvider } from "../../catalogue";
import { useChatStore } from "../../chat";
import {
  buildProviderErrorNotice,
  findLabelledModel,
  formatTokenCount,
  useRemoteSessionStore,
} from "../../context";
import { useAuthStore, useProviders } from "../../core";
import { ReviewChangesButton } from "../../edits";
import { formatDecimal, useTranslation } from "../../i18n";
import { CheckIcon, CopyIcon, Tooltip, useCopied, useNow } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import { useChatField } from "../chatContext/chatSelectors";
import { formatCountdown } from "../format/durations";
import { usePermissionStore } from "../permissions/permissionStore";
import { toTimeMs } from "../thinking/thinkingRuns";
import { FootnoteRecoveryActions } from "./FootnoteRecoveryActions";
import styles from "./ResponseFootnote.module.css";
import {
  hasPartialResponse,
  hasPendingPermissionInContent,
  isBillingNotice,
  isNoteOnly,
  shownCost,
  shownTokens,
} from "./replyFacts";

interface ResponseFootnoteProps {
  sessionId: string;
  messageId: string;
  showCopyButton: boolean;
  /** rejects when nothing could be copied */
  handleCopyAssistantText(event: MouseEvent): Promise<void>;
}

/** The line below a reply: its model, time and cost, and after a failure the reason and a way to continue. */
export function ResponseFootnote(props: ResponseFootnoteProps) {
  const { t } = useTranslation();
  const { sessionId, messageId } = props;
  const message = useChatStore((state) => state.getMessage(sessionId, messageId));
  const isLatest = useChatStore((state) => state.getVisibleLeafMessageId(sessionId) === messageId);
  const isGenerating = useChatField(sessionId, "isGenerating");
  // Such a run only keeps the clock going. The buttons, the accent and the check for a
  // continuation depend on `isGenerating` alone.
  const isRunElsewhere = useRemoteSessionStore(({ bySession }) => bySession[sessionId]?.isActive === true);
  const isAskingAgain = usePermissionStore(({ byChat }) => Boolean(byChat.get(sessionId)?.restored.size));
  // The hooks all stand above this return, because React needs them in the same order on each
  // render.
  if (!message || message.isUser) return null;
  const data = message.messageData as AssistantMessageData;
  const { stopReason, isStreaming, errorMessage, responseContent = [] } = data;
  // The model has taken a new message into the running turn, and continues in a new reply below that message.
  const isContinuation = data.isContinuation || (isStreaming && !stopReason && !isLatest && isGenerating);
  const marks = {
    "data-component": "ResponseFootnote",
    "data-session-id": sessionId,
    "data-message-id": messageId,
  };

  // A reply that timed out with a permission question still pending in its content isn't treated
  // as failed.
  const hasTimedOut = stopReason === "timeout" && !hasPendingPermissionInContent(responseContent);
  // `user_stop` and `response_finish` set neither flag, so such replies get no failure note and no
  // recovery buttons.
  const hasFailed = stopReason === "error";
  // If the reply's question can still be answered, the answer continues the chat, so no other way is offered.
  const recovery = (hasTimedOut || hasFailed) && !(isLatest && isAskingAgain) && (
    <>
      <FailureNote sessionId={sessionId} data={data} hasTimedOut={hasTimedOut} />
      <FootnoteRecoveryActions
        sessionId={sessionId}
        errorMsg={errorMessage}
        isGenerating={isGenerating}
        isLatestMessage={isLatest}
      />
    </>
  );
  // Stands before the case of a continuation, so such a reply shows nothing at all, even after a
  // failure.
  if (isNoteOnly(data)) return null;
  if (isContinuation) {
    // A continued reply usually has no line of its own. After `error` it shows just the failure
    // row; after `user_stop` only the marked element remains, empty, because `recovery` is false
    // then.
    const hasBrokenOff = stopReason && stopReason !== "response_finish";
    return hasBrokenOff ? (
      <div {...marks}>{recovery && <div className={styles.row}>{recovery}</div>}</div>
    ) : null;
  }
  // The summary is accented on the latest reply only while nothing is generated and no recovery is
  // offered. `|| undefined` leaves the attribute out, where false would be written as the text
  // "false".
  return (
    <div className={styles.footnote} {...marks}>
      {isLatest && <ReviewChangesButton chatId={sessionId} messageId={messageId} />}
      <div className={styles.row}>
        <div
          className={styles.summary}
          data-testid="response-summary"
          data-accented={(isLatest && !isGenerating && !recovery) || undefined}
        >
          {props.showCopyButton && <CopyButton onCopy={props.handleCopyAssistantText} />}
          <Time
            data={data}
            isWaiting={isLatest && isAskingAgain}
            timestamp={message.timestamp}
            isRunning={isLatest && (isGenerating || isRunElsewhere) && !stopReason}
          />
          <Amounts data={data} />
        </div>
        {recovery}
        {isLatest && <BrokenOffNote sessionId={sessionId} timestamp={message.timestamp} />}
        {data.usage?.promptCutAt && (
          <span className={styles.failure}>
            {t("chat:errors.notice.promptCut", { tokens: data.usage.promptCutAt })}
          </span>
        )}
      </div>
    </div>
  );
}

function CopyButton({ onCopy }: { onCopy: ResponseFootnoteProps["handleCopyAssistantText"] }) {
  const { t } = useTranslation();
  const [isCopied, setCopied] = useCopied();
  const label = t(isCopied ? "chat:message.copied" : "chat:footnote.copyResponseTooltip");
  return (
    <Tooltip direction="bottom" content={label}>
      <button
        type="button"
        className={styles.copy}
        aria-label={label}
        onClick={(event) => {
          // Set before the copying is done, so that the check mark appears at once. If the promise
          // rejects, it's taken back.
          setCopied(true);
          onCopy(event).catch(() => setCopied(false));
        }}
      >
        {isCopied ? <CheckIcon size={14} /> : <CopyIcon size={14} />}
      </button>
    </Tooltip>
  );
}

interface TimeProps {
  data: AssistantMessageData;
  timestamp: Date;
  isRunning: boolean;
  /** the page was reloaded, and the reply's question can still be answered */
  isWaiting: boolean;
}

/**
 * Keyed by stop reason. The `error` label also serves a reply that is still marked as streaming
 * although nothing runs any more.
 */
const TIME_LABELS = {
  user_stop: "chat:footnote.stoppedAfter",
  error: "chat:footnote.interruptedAfter",
  timeout: "chat:footnote.interruptedAfter",
  response_finish: "chat:message.completedIn",
} as const;

/**
 * Chooses the duration and its label separately. A running reply counts up from its timestamp,
 * even if a processing time is recorded; otherwise the recorded time wins, and the time since the
 * timestamp is the fallback.
 */
function Time({
  data: { processingTime, stopReason, isStreaming },
  timestamp,
  isRunning,
  isWaiting,
}: TimeProps) {
  const { t } = useTranslation();
  const now = useNow(isRunning ? 1000 : null);
  // Without a usable timestamp the start is taken to be `now`, which gives a duration of 0 instead
  // of NaN.
  const sinceStart = now - (toTimeMs(timestamp) ?? now);
  const duration = !isRunning && typeof processingTime === "number" ? processingTime : sinceStart;
  const unfinished = isWaiting ? "chat:footnote.waitingAfter" : TIME_LABELS.error;
  // Without a stop reason, a reply still marked as streaming was cut off: it's labelled as waiting
  // if its question can be answered, else as interrupted. One that no longer streams counts as
  // completed.
  const ended = stopReason ? TIME_LABELS[stopReason] : isStreaming ? unfinished : TIME_LABELS.response_finish;
  return (
    <Metric label={t(isRunning ? "chat:footnote.inProgress" : ended)}>
      <strong>{formatCountdown(duration)}</strong>
    </Metric>
  );
}

const Metric = ({ label, title, children }: { label?: string; title?: string; children: ReactNode }) => (
  <span className={styles.metric} title={title}>
    {label && <span className={styles.label}>{label} </span>}
    {children}
  </span>
);

/**
 * Shows only the amounts that are known. The cost is hidden by undefined, not by 0, whereas a
 * cache rate of 0 is left out.
 */
function Amounts({ data }: { data: AssistantMessageData }) {
  const { t } = useTranslation();
  const cost = shownCost(data);
  const tokens = shownTokens(data);
  const isEstimation = data.cost?.isEstimation === true;
  // Already a percentage, not a fraction: 87.6 is shown as 88.
  const cacheRate = data.cacheMetrics?.cacheHitRate ?? 0;
  const estimated = isEstimation ? t("chat:footnote.usageEstimatedTooltip") : undefined;
  // Reaches the cost's tooltip only if the cost is no estimate, since the note about the estimate
  // goes first.
  const discarded = data.discardedCost ? t("chat:footnote.includesDiscardedEmptyTurnCost") : undefined;
  return (
    <>
      {cost !== undefined && (
        <Metric label={t("chat:message.responseCost")} title={estimated ?? discarded}>
          <span className={styles.cost}>
            {isEstimation && "≈"}${formatDecimal(cost, 3)}
          </span>
        </Metric>
      )}
      {tokens && (
        <Metric title={estimated}>
          {isEstimation && "~"}[
          {t("chat:footnote.tokens", {
            input: formatTokenCount(tokens.input),
            output: formatTokenCount(tokens.output),
          })}
          ]
        </Metric>
      )}
      {cacheRate > 0 && <Metric>[{t("chat:footnote.cached", { percent: Math.round(cacheRate) })}]</Metric>}
    </>
  );
}

/** Says that Vantre's end has broken off what the chat had in the background. The model hears of it in the next turn. */
function BrokenOffNote({ sessionId, timestamp }: { sessionId: string; timestamp: Date }) {
  const { t } = useTranslation();
  const since = toTimeMs(timestamp) ?? 0;
  // Only background tasks that ended after this reply's timestamp count. A task completed at 5000
  // is noted below a reply from 4000, but not below one from 6000, so a newer reply ends the note.
  // A task without `completedAt` counts as 0.
  const isBrokenOff = useTaskRegistryStore(({ getTasksBySession }) =>
    getTasksBySession(sessionId).some(
      (task) => task.isBrokenOff && task.background && (task.completedAt ?? 0) > since,
    ),
  );
  return isBrokenOff && <span className={styles.failure}>{t("chat:footnote.backgroundBrokenOff")}</span>;
}

interface FailureNoteProps {
  sessionId: string;
  data: AssistantMessageData;
  hasTimedOut: boolean;
}

/**
 * A timeout has a fixed text. Any other failure gets a notice built from the error, the provider,
 * the model and whether part of the reply had arrived.
 */
function FailureNote({ sessionId, data, hasTimedOut }: FailureNoteProps) {
  const { t } = useTranslation();
  const preset = useChatField(sessionId, "mainModelPreset");
  const providers = useProviders();
  if (hasTimedOut) return <span className={styles.failure}>{t("chat:footnote.responseTimedOut")}</span>;
  const { errorMessage, modelLabel = "", responseContent = [] } = data;
  // The model that wrote this reply, which may not be the chat's current one.
  const { provider, model } = findLabelledModel(modelLabel, providers);
  // The label is expected as "Provider · Model": for "Acme · Large" the separator is at 4 and the
  // name is "Acme". Without a separator, or with nothing before it, the provider of the chat's
  // preset is used.
  const separator = modelLabel.indexOf(" · ");
  const providerName =
    (separator > 0 && modelLabel.slice(0, separator).trim()) || preset?.provider?.trim() || undefined;
  // Also passed on as `omitBillingAction`, because the link below already offers that step.
  const needsCredit = isBillingNotice(errorMessage, providerName);
  const notice = buildProviderErrorNotice(errorMessage, {
    providerName,
    modelLabel,
    isLocal: provider ? isLocalProvider(provider) : isLocalPreset(preset, providers),
    isRetired: model?.isRetired,
    omitBillingAction: needsCredit,
    streamedPartialResponse: hasPartialResponse(responseContent),
  });
  // An empty notice is replaced by a general text, so a failure always says something.
  return (
    <span className={styles.failure}>
      {notice || t("chat:footnote.anErrorOccurred")}
      {needsCredit && (
        <>
          {" "}
          <button
            type="button"
            className={styles.link}
            data-testid="response-failure-billing-link"
            onClick={() => void useAuthStore.getState().openBillingPortal()}
          >
            {t("chat:footnote.addCreditLink")}
          </button>
        </>
      )}
    </span>
  );
}
