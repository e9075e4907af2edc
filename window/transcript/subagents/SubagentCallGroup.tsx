/*
 * Draws several agent calls under one foldable header, or a single call without a header. Each
 * call has an invisible probe that reads its status and reports it to the group, which keeps the
 * reports by tool call id and derives the header's icon and counts from them. The probes stay
 * mounted while the group is folded, so the header keeps up although the rows are gone. In that
 * state they also show the agents' prompts.
 */
import { useCallback, useLayoutEffect, useState } from "react";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon } from "../../kit";
import type { ModelSize } from "../status/modelColors";
import { StatusIcon, SubagentCallDisplay } from "./SubagentCallDisplay";
import styles from "./SubagentCallGroup.module.css";
import { SubagentPermissionPrompt } from "./SubagentPermissionPrompt";
import type { SubagentCall } from "./subagentCalls";
import type { SubagentStatus } from "./subagentStatus";
import { useSubagentStatus } from "./useSubagentStatus";

interface SubagentCallGroupProps {
  items: readonly SubagentCall[];
  modelType?: ModelSize;
}

/**
 * What a probe last told about its call. Until the first report, the group treats a call as
 * queued.
 */
interface Report {
  status: SubagentStatus;
  taskId?: string;
}

/** The agents that a reply started together. */
export function SubagentCallGroup({ items, modelType }: SubagentCallGroupProps) {
  const [reports, setReports] = useState<Readonly<Record<string, Report>>>({});
  const [isOpen, setOpen] = useState(true);
  // The function must keep its identity, as the probes' effect depends on it and would otherwise
  // report again after every render.
  const report = useCallback(
    (toolCallId: string, next: Report) =>
      setReports((known) => {
        // An unchanged report returns the same object, which spares a render. A report without a
        // task id keeps the known one: `running` with `t1`, followed by `completed` without an id,
        // is stored as `completed` with `t1`.
        const { status, taskId } = known[toolCallId] ?? {};
        return status === next.status && (taskId === next.taskId || !next.taskId)
          ? known
          : { ...known, [toolCallId]: { status: next.status, taskId: next.taskId ?? taskId } };
      }),
    [],
  );
  // A single call reports nothing, as it has no probe. The hooks above still run, so the group can
  // grow to two calls.
  if (items.length === 1) return <SubagentCallDisplay {...items[0]} modelType={modelType} />;
  // Calls without a known task id are left out, since `flatMap` drops the empty array.
  const taskIds = items.flatMap(({ toolCallId }) => reports[toolCallId]?.taskId ?? []).join(" ");

  return (
    <div className={styles.group} data-testid="subagent-group" data-task-ids={taskIds || undefined}>
      <GroupHeader
        statuses={items.map(({ toolCallId }) => reports[toolCallId]?.status ?? "queued")}
        isOpen={isOpen}
        onToggle={() => setOpen(!isOpen)}
      />
      {items.map((item) => (
        <StatusProbe key={item.toolCallId} call={item} isFolded={!isOpen} onReport={report} />
      ))}
      {isOpen &&
        items.map((item) => <SubagentCallDisplay key={item.toolCallId} {...item} modelType={modelType} />)}
    </div>
  );
}

/** Reports the status of a call. While the group is folded, it shows what the agent asks. */
function StatusProbe({
  call: { payload, toolCallId },
  isFolded,
  onReport,
}: {
  call: SubagentCall;
  isFolded: boolean;
  onReport(toolCallId: string, report: Report): void;
}) {
  const { status, taskId, sessionId, name } = useSubagentStatus(payload, undefined, toolCallId);
  // A layout effect brings the status into the header before the browser paints, so that a running
  // agent doesn't first flash as queued.
  useLayoutEffect(() => onReport(toolCallId, { status, taskId }), [onReport, toolCallId, status, taskId]);
  // In an open group, the call's own display shows the prompt. Drawing it here too would show the
  // same question twice.
  return isFolded && status === "running" ? (
    <SubagentPermissionPrompt subagentChatId={sessionId} subagentName={name} />
  ) : null;
}

interface GroupHeaderProps {
  statuses: readonly SubagentStatus[];
  isOpen: boolean;
  onToggle(): void;
}

function GroupHeader({ statuses, isOpen, onToggle }: GroupHeaderProps) {
  const { t } = useTranslation();
  // Cancelled agents get no figure of their own and appear only in the total.
  const count = (status: SubagentStatus) => statuses.filter((other) => other === status).length;
  const [running, queued, completed, failed] = (["running", "queued", "completed", "failed"] as const).map(
    count,
  );
  // The first status in this order that any agent has decides the icon. One running agent among
  // failed ones shows as running; completed and cancelled together show as cancelled. The check
  // mark needs all agents to be completed.
  const shown =
    (["running", "queued", "failed", "cancelled"] as const).find((status) => statuses.includes(status)) ??
    "completed";
  // Zero counts become `false` and are filtered out, so that no stray separators appear.
  const counts = [
    running > 0 && t("chat:subagentCallGroup.runningCount", { count: running }),
    queued > 0 && t("chat:subagentCallGroup.queuedCount", { count: queued }),
    completed > 0 && t("chat:subagentCallGroup.completedCount", { count: completed }),
    failed > 0 && t("chat:subagentCallGroup.failedCount", { count: failed }),
  ].filter(Boolean);
  return (
    <button type="button" className={styles.header} aria-expanded={isOpen} onClick={onToggle}>
      <StatusIcon status={shown} />
      {t("chat:subagentCallGroup.agentsCount", { count: statuses.length })}
      {counts.length > 0 && <span className={styles.counts}>· {counts.join(" · ")}</span>}
      <ChevronDownIcon size={14} className={styles.chevron} />
    </button>
  );
}
