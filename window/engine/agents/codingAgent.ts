/*
 * Carries out a chat's plan task by task, with one model turn for each call of `run` or `resume`.
 * Both choose a task, remember its id in `currentTasks`, and leave the request to `work`, which
 * builds the messages, runs the loop and turns the outcome into an `AgentResult`. The plan itself
 * stays in the chat store and is read anew through `planOf`, because a turn may change it. A chat
 * without a plan takes the same path with `EMPTY_PLAN`.
 */
import { type ApprovedPlan, chatStore, type PlanTask } from "../../chat";
import { LogCategory, logger } from "../../core";
import { createLoop } from "../runner/createLoop";
import { failureText } from "../stream/readFailure";
import { selectModel } from "./chatModel";
import { buildCodingMessages } from "./codingMessages";
import { buildAutoContinuationMessage, buildTaskContextPrefix } from "./plan/planPrompt";
import { EMPTY_PLAN, isDone, isWaiting, pickTaskFromPlan, seemsLikeApproval } from "./plan/plans";
import type { AgentContext, AgentResult } from "./types";

/** Notes below a reply's text that say what the user can do next. */
const NOTES = {
  begun:
    '✅ Review the implementation above. Reply with "approve" to continue to the next task, or provide feedback for changes.',
  free: "✅ Provide additional instructions or approve to continue.",
  last: "✅ Review the update above or provide additional instructions.",
  next: '✅ Review the implementation above. Reply with "approve" to continue, or provide feedback.',
  revised:
    '✅ Review the updated implementation. Reply with "approve" to continue, or provide more feedback.',
};

const planOf = (chatId: string): ApprovedPlan =>
  chatStore.getState().getChatStateBySession(chatId)?.approvedPlan ?? EMPTY_PLAN;

/** Writes the reply of every agentic turn, and works through the chat's plan if the user has approved one. */
export class CodingAgent {
  readonly name = "CodingAgent";
  /** the current task's id for each chat */
  private readonly currentTasks = new Map<string, string | null>();

  async run(context: AgentContext): Promise<AgentResult> {
    const { sessionId } = context;
    const { tasks } = planOf(sessionId);
    logger.info(LogCategory.CHAT, "[CodingAgent] 🚀 Starting coding with {} tasks...", tasks.length);
    // The plan's own choice comes first, then the first unfinished task, then the first task even
    // if it is done. With no tasks the result is undefined, null is remembered, and no status
    // changes.
    const task = pickTaskFromPlan(planOf(sessionId), null) ?? tasks.find(isWaiting) ?? tasks[0];
    this.currentTasks.set(sessionId, task?.id ?? null);
    if (task) chatStore.getState().updateTaskStatus(sessionId, task.id, "in_progress");
    return this.work(context, NOTES.begun);
  }

  /** Continues after the user's message. If the message approves the work, the next task begins. */
  async resume(userInput: string, context: AgentContext): Promise<AgentResult> {
    const { sessionId } = context;
    const plan = planOf(sessionId);
    const current = this.currentTask(sessionId);
    // Without a current task there is nothing to approve, so the message is handled as a plain
    // request. This check must come before the approval test, since the code below reads
    // `current.id`.
    if (!current) return this.work(context, NOTES.free);
    if (!seemsLikeApproval(userInput)) return this.work(context, NOTES.revised);
    if (plan.tasks.every(isDone)) return this.finish(context);
    // The plan's index and its in_progress task outrank the id given here. With `currentTaskIndex`
    // 2 and the current task at index 1, `tasks[2]` is taken.
    const next = pickTaskFromPlan(plan, current.id);
    if (!next)
      return {
        status: "needs_input",
        userPrompt:
          "Plan did not specify the next task. Update the approved plan to mark the desired task as in_progress.",
      };
    this.currentTasks.set(sessionId, next.id);
    return this.work(context, NOTES.next);
  }

  /**
   * A remembered null falls through `??` just like a missing entry, so a task that the plan gained
   * after `run` is still found. The id is looked up in the plan as it is now, which gives
   * undefined if that task was removed.
   */
  private currentTask(chatId: string): PlanTask | undefined {
    const { tasks } = planOf(chatId);
    // After a reload, the current task is read from the plan: the one in progress, or else the first unfinished one.
    const id =
      this.currentTasks.get(chatId) ??
      (tasks.find(({ status }) => status === "in_progress") ?? tasks.find(isWaiting))?.id;
    return tasks.find((task) => task.id === id);
  }

  /**
   * Approval of the last task still gets a reply. The plan is read again after that turn, because
   * new or reopened tasks mean the work isn't complete, and then the turn's own result is
   * returned. A failed turn is passed on unchanged.
   */
  private async finish(context: AgentContext): Promise<AgentResult> {
    const result = await this.work(context, NOTES.last);
    const { tasks } = planOf(context.sessionId);
    if (result.status !== "needs_input" || !tasks.every(isDone)) return result;
    return {
      status: "completed",
      data: { completedTasks: tasks.map(({ id }) => id), totalTasks: tasks.length },
    };
  }

  private async work(context: AgentContext, note: string): Promise<AgentResult> {
    const { sessionId, projectPath, additionalContext, benchmarkMode, assistantMessageId = "" } = context;
    // The model is selected once, before the loop, so a change of the chat's model during the turn
    // doesn't affect `getModelPreset`.
    const preset = selectModel(context);
    const runTurn = createLoop({
      name: `${this.name}-llm`,
      // The messages are built when the loop calls this, so they hold the chat and plan as they
      // are at that moment.
      promptBuilder: () => buildCodingMessages(context, this.userText(context)),
      getModelPreset: () => preset,
      projectDir: projectPath,
    });
    try {
      const { response } = await runTurn({
        sessionId,
        messageId: assistantMessageId,
        additionalContext,
        toolContext: { sessionId, workflowPhase: "coding" },
        benchmarkMode,
        mayPlan: context.settings?.enableDAGOrchestration,
      });
      // A successful turn ends in needs_input, with the note set off from the reply by a rule.
      // Only `finish` turns this into completed.
      return { status: "needs_input", userPrompt: `${response.text}\n\n---\n\n${note}` };
    } catch (error) {
      // An error from the loop becomes a failed result, so callers must check `status` instead of
      // relying on a rejection.
      const text = failureText(error, "Unknown error");
      logger.error(LogCategory.CHAT, "[CodingAgent] ❌ Execution failed: {}", text);
      return { status: "failed", error: text };
    }
  }

  /**
   * When the agent continues by itself there is no message to quote, so the text is made from the
   * plan: the current task's details, if there is one, and then the instruction to go on.
   */
  private userText({ sessionId, additionalContext }: AgentContext): string {
    if (!additionalContext.isAutoContinuation) return additionalContext.userMessage ?? "";
    const plan = planOf(sessionId);
    const task = this.currentTask(sessionId);
    return (task ? buildTaskContextPrefix(plan, task) : "") + buildAutoContinuationMessage(plan);
  }
}
