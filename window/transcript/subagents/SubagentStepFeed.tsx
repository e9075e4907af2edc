/*
 * Lists the latest steps of an agent and keeps the list scrolled to its end as steps arrive. Steps
 * come from the task registry when the task is there, otherwise from the history the caller hands
 * over.
 */
import { useLayoutEffect } from "react";
import type { BackgroundTask } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CornerDownRightIcon, useFollowBottom } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import styles from "./SubagentStepFeed.module.css";

interface SubagentStepFeedProps {
  taskId?: string;
  fallbackHistory?: BackgroundTask["toolHistory"];
  maxRows?: number;
  emptyText?: string;
}

const FOLLOW_THRESHOLD = 16;

export function SubagentStepFeed({
  taskId,
  fallbackHistory,
  maxRows = 50,
  emptyText,
}: SubagentStepFeedProps) {
  const { t } = useTranslation();
  const task = useTaskRegistryStore(({ _tasksById }) => _tasksById.get(taskId ?? ""));
  // An empty history on a registered task still wins over the fallback, because only null and
  // undefined are skipped.
  const steps = task?.toolHistory ?? fallbackHistory ?? [];
  // With 60 steps and 50 rows this is 10: the first 10 are only counted, and the rows get the keys
  // 10 to 59. A step thus keeps its key when the window moves on.
  const leftOut = Math.max(0, steps.length - maxRows);
  const { ref, onScroll, snapToBottom } = useFollowBottom<HTMLDivElement>(FOLLOW_THRESHOLD);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new step moves the end of the list
  useLayoutEffect(snapToBottom, [steps.length]);

  if (!taskId && steps.length === 0) return null;
  // The waiting text needs a registered task that is running. A task that is unknown or over, and
  // has no steps, draws nothing.
  if (steps.length === 0)
    return task?.status === "running" ? (
      <em className={styles.empty}>{emptyText ?? t("chat:subagentStepFeed.agentRunning")}</em>
    ) : null;
  return (
    <div ref={ref} onScroll={onScroll} className={styles.feed}>
      {leftOut > 0 && <div>{t("chat:subagentStepFeed.earlierSteps", { count: leftOut })}</div>}
      {steps.slice(leftOut).map(({ name, preview }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: steps are only added at the end
        <div key={leftOut + place} className={styles.step}>
          <CornerDownRightIcon size={12} /> <span className={styles.name}>{name}</span> {preview}
        </div>
      ))}
    </div>
  );
}
