/*
 * Decides where a chat stands from its latest links and commands, its running state, the approval
 * and the plan tab. The checks run from the latest stage back to the earliest: a pull request
 * comes before interrupted work, and that before a plan. The first match wins, so their order is
 * part of the logic. Positions in the message list tell whether a link belongs to the latest
 * command or to earlier work.
 */
import type { AssistantMessageData, ChatMessage } from "../../../../contract";
import { type ApprovedPlan, isAssistantMessage, isCompactMessage } from "../../../chat";
import { type ResumeSignals, resumeMessageText, scanResumeSignals } from "./scanResumeSignals";

export interface PlanRef {
  planUrl: string;
  issueNumber: number | null;
}

/** How far a chat has come with its plan, from approving it to a reviewed pull request. */
export type ResumeState =
  | { kind: "idle" }
  | { kind: "generating" }
  | { kind: "done"; prUrl: string }
  | ({ kind: "awaiting_plan_approval" } & PlanRef)
  | ({ kind: "ready_to_implement" } & PlanRef)
  | {
      kind: "implementation_paused";
      resumeCommand: string | null;
      implementMessageId: string | null;
      implementAttemptId: string | null;
    }
  | { kind: "ready_to_review"; prUrl: string };

export interface ResumeInput {
  isGenerating: boolean;
  approvedPlan: Pick<ApprovedPlan, "approval"> | null;
  /** all messages of the chat in stored order */
  messages: readonly ChatMessage[];
  /** the plan in a tab that this chat has opened */
  planTabInfo: { planUrl: string; planIssueNumber: number | null } | null;
  hasActiveDagSession: boolean;
}

export function deriveResumeState(input: ResumeInput): ResumeState {
  const { messages, approvedPlan } = input;
  // These two checks come before the scan, so the messages aren't searched while a reply is
  // running.
  if (input.hasActiveDagSession) return { kind: "idle" };
  if (input.isGenerating) return { kind: "generating" };
  const signals = scanResumeSignals(messages);
  const { lastPrUrl: prUrl, lastPrUrlIndex, lastReviewIndex, lastImplementIndex } = signals;
  // A command is pending if no pull request link came after it. With a link at 1 and "/fix" at 2,
  // 1 < 2 makes it pending. Without any link, -1 does so even for a command at 0.
  const isPending = lastImplementIndex !== null && (lastPrUrlIndex ?? -1) < lastImplementIndex;

  if (prUrl && !isPending) {
    // A review counts only if it was asked for after the link appeared: link at 1 and review at 2
    // give "done".
    const isReviewed = lastReviewIndex !== null && lastReviewIndex > (lastPrUrlIndex ?? -1);
    return { kind: isReviewed ? "done" : "ready_to_review", prUrl };
  }
  if (isPending && isImplementationUnfinished(messages, lastImplementIndex))
    return describeInterruption(messages, lastImplementIndex);

  // Once the chat has an implement command, its plan is no longer offered. Finished work without a
  // link therefore ends as "idle".
  const plan = lastImplementIndex === null ? resolvePlanRef(signals, input) : null;
  if (plan && approvedPlan?.approval) return { kind: "ready_to_implement", ...plan };
  // An open plan tab isn't enough here: the assistant must also have posted a plan link. With an
  // approval, the tab alone suffices.
  if (plan && signals.lastPlanUrl) return { kind: "awaiting_plan_approval", ...plan };
  return { kind: "idle" };
}

/** True if the last answer to the command was interrupted, or if there is none. */
function isImplementationUnfinished(messages: readonly ChatMessage[], commandIndex: number): boolean {
  // Without any answer the stop reason is undefined, which counts as unfinished too.
  const answer = messages.slice(commandIndex + 1).findLast(isAssistantMessage);
  return (answer?.messageData as AssistantMessageData | undefined)?.stopReason !== "response_finish";
}

/**
 * Keeps just the first line of the command, so "/implement 12" followed by a line "with care"
 * resumes as "/implement 12". The attempt is the command's last child that isn't a compact
 * message, or null if there is none yet.
 */
function describeInterruption(messages: readonly ChatMessage[], commandIndex: number): ResumeState {
  const command = messages[commandIndex];
  const isCompact = (id: string) =>
    messages.some((message) => message.id === id && isCompactMessage(message));
  return {
    kind: "implementation_paused",
    resumeCommand: resumeMessageText(command).trimStart().split("\n", 1)[0].trim() || null,
    implementMessageId: command.id,
    implementAttemptId: command.children_id.findLast((id) => !isCompact(id)) ?? null,
  };
}

function resolvePlanRef(
  { lastPlanUrl, lastPlanIssueNumber }: ResumeSignals,
  { planTabInfo }: ResumeInput,
): PlanRef | null {
  // The tab wins over links in the messages. Its URL is taken as it is, perhaps without the final
  // slash that scanned links have.
  if (planTabInfo) return { planUrl: planTabInfo.planUrl, issueNumber: planTabInfo.planIssueNumber };
  return lastPlanUrl ? { planUrl: lastPlanUrl, issueNumber: lastPlanIssueNumber } : null;
}
