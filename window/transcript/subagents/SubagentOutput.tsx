/*
 * Renders what stands under a call that started an agent: one outcome picked by status, plus a row
 * of figures once the call is neither queued nor running. Outcome goes through the statuses with
 * early returns and leaves the drawing of steps to SubagentStepFeed. Details turns the call's
 * metadata into pairs of label and value and drops those without a value. Both work from the same
 * call view and keep no state of their own.
 */
import type { ReactNode } from "react";
import { formatNumber, useTranslation } from "../../i18n";
import { WarningIcon } from "../../kit";
import { formatCost } from "../format/amounts";
import { formatElapsed } from "../format/durations";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownTextSegment } from "../markdown/MarkdownTextSegment";
import styles from "./SubagentOutput.module.css";
import { SubagentStepFeed } from "./SubagentStepFeed";
import type { SubagentCallView } from "./subagentStatus";

/** What stands below the call that started an agent: the agent's steps while it works, then its result. */
export const SubagentOutput = ({ call }: { call: SubagentCallView }) => (
  <div className={styles.output}>
    <Outcome call={call} />
    {call.status !== "running" && call.status !== "queued" && <Details call={call} />}
  </div>
);

function Outcome({ call }: { call: SubagentCallView }) {
  const { t } = useTranslation();
  const { status, error, result, toolHistory, taskId } = call;
  if (status === "failed" && error) return <div className={styles.error}>{error}</div>;
  // The task id picks the wording: a queued call that has one waits for a slot, one without is
  // shown as not started.
  if (status === "queued")
    return t(taskId ? "chat:subagent.waitingForSlot" : "chat:missionControl.detail.notStarted");
  if (status === "running")
    return (
      <SubagentStepFeed taskId={taskId} emptyText={call.currentActivity || t("chat:subagent.agentRunning")} />
    );
  // No task id is passed here, so the feed relies on the history that came with the call.
  if (status === "cancelled")
    return toolHistory?.length ? (
      <SubagentStepFeed fallbackHistory={toolHistory} />
    ) : (
      t("chat:subagent.noRecordedSteps")
    );
  // A failed call without an error text gets this far too, so it shows its result if it has one.
  if (!result) return t("chat:subagent.noResultAvailable");
  return (
    <MarkdownContent>
      <MarkdownTextSegment text={result} finalized />
    </MarkdownContent>
  );
}

function Details({ call }: { call: SubagentCallView }) {
  const { t } = useTranslation();
  const { metadata = {}, toolUseCount } = call;
  const { model, fallbackReason, tokenCount = 0, cost = 0 } = metadata;
  const warning = fallbackReason && (
    <span role="img" title={fallbackReason} aria-label={fallbackReason}>
      {" "}
      <WarningIcon size={12} />
    </span>
  );
  const values: readonly [label: string, value: ReactNode][] = [
    [
      t("chat:subagent.metaModel"),
      model && (
        <>
          {model}
          {warning}
        </>
      ),
    ],
    [t("chat:subagent.metaToolCalls"), metadata.toolUseCount ?? toolUseCount],
    [t("chat:subagent.metaTokens"), tokenCount > 0 && formatNumber(tokenCount)],
    [t("chat:subagent.metaCost"), cost > 0 && formatCost(cost)],
    [t("chat:subagent.metaDuration"), formatElapsed(metadata.durationMs)],
  ];
  // A tool count of 0 passes this filter and is shown as 0. A token count or cost of 0 has become
  // false above, so its label disappears with it.
  const known = values.filter(([, value]) => value !== undefined && value !== false && value !== "");
  if (known.length === 0) return null;
  return (
    <div className={styles.details}>
      {known.map(([label, value]) => (
        <span key={label}>
          {label} <span className={styles.value}>{value}</span>
        </span>
      ))}
    </div>
  );
}
