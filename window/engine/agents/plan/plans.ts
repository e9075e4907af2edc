import type { ApprovedPlan, PlanTask } from "../../../chat";

/** Helpers for the plan that a chat's agent carries out. */

export const EMPTY_PLAN: ApprovedPlan = {
  approval: true,
  architecture_summary: "",
  implementation_strategy: "Dynamic task creation",
  tasks: [],
  quality_assurance: { testing_strategy: "", review_checkpoints: "" },
  currentTaskIndex: -1,
};

export const isDone = ({ status }: PlanTask): boolean => status === "completed" || status === "skipped";
export const isWaiting = ({ status }: PlanTask): boolean => status === "pending" || status === "in_progress";

/** The plan's current task, or else the requested one. */
export const pickTaskFromPlan = (
  { tasks, currentTaskIndex }: ApprovedPlan,
  requestedTaskId: string | null,
): PlanTask | undefined =>
  tasks[currentTaskIndex] ??
  tasks.find(({ status }) => status === "in_progress") ??
  tasks.find(({ id }) => id === requestedTaskId);

const APPROVALS = new Set(
  "yes,approve,approved,lgtm,look good,looks good,perfect,great,proceed,next,continue".split(","),
);

/** Whether the user's answer approves the work, so that the agent can begin the next task. */
export function seemsLikeApproval(text: string): boolean {
  const answer = text.trim().toLowerCase();
  if (APPROVALS.has(answer)) return true;
  return (
    answer.length < 20 && !/\?|but|however/.test(answer) && /ok|fine|good|nice|thank(s| you)/.test(answer)
  );
}
