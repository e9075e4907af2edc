import { type PersistedWorkflowState, WENT_ON_ALONE } from "../../../contract";
import { chatStore, isAssistantMessage, isCompactMessage, isUserMessage } from "../../chat";
import { agentRegistry } from "../agents/agentRegistry";
import { isDone, isWaiting } from "../agents/plan/plans";
import type { AgentContext, AgentResult } from "../agents/types";
import { addReply } from "../reply/addReply";
import { endOfBranchWith } from "../reply/branchEnd";

export type WorkflowStatus = "idle" | "running" | "paused" | "completed" | "failed" | "cancelled";

export type WorkflowResult =
  /** the usual end of a turn, after which the run waits for the user */
  | { status: "paused"; userPrompt: string }
  | { status: "completed"; data: unknown }
  | { status: "failed"; error: string };

/** How many replies a chat may add by itself, since nobody may be there to notice the costs. */
const MOST_REPLIES_ALONE = 100;
/** a run has only this phase */
export const CODING_PHASE = "coding";

/** A run is the agent's work on a task. It can take many turns. */
export class AgenticWorkflow {
  status: WorkflowStatus = "idle";

  constructor(
    readonly runId: string,
    public context: AgentContext,
    public turnToken: string | undefined,
    private readonly isResumed = false,
  ) {}

  get chatId(): string {
    return this.context.sessionId;
  }

  start(): Promise<WorkflowResult> {
    return this.work((agent) =>
      this.isResumed
        ? agent.resume(this.context.additionalContext.userMessage ?? "", this.context)
        : agent.run(this.context),
    );
  }

  /** Continues with the user's text. `context` must already belong to the new turn. */
  continue(answer: string): Promise<WorkflowResult> {
    return this.work((agent) => agent.resume(answer, this.context));
  }

  /** Prevents further replies. The current request is ended by the code that stops the chat. */
  cancel(): void {
    this.status = "cancelled";
  }

  /** The run's state in the form in which it's stored. */
  createSnapshot(status: WorkflowStatus = this.status): PersistedWorkflowState["snapshot"] {
    const now = Date.now();
    return {
      runId: this.runId,
      workflowType: "AgenticWorkflow",
      status,
      currentPhase: CODING_PHASE,
      phaseData: {},
      completedPhases: [],
      createdAt: now,
      updatedAt: now,
    };
  }

  private async work(
    begin: (agent: NonNullable<ReturnType<typeof this.findAgent>>) => Promise<AgentResult>,
  ): Promise<WorkflowResult> {
    const agent = this.findAgent();
    if (!agent) return this.end({ status: "failed", error: "CodingAgent not found in registry" });
    if (this.status !== "cancelled") this.status = "running";
    const reply = async (call: typeof begin): Promise<AgentResult> => {
      if (this.isCancelled) return CANCELLED;
      if (this.repliesAlone > MOST_REPLIES_ALONE) return { status: "failed", error: WENT_ON_ALONE };
      return call(agent);
    };
    let result = await reply(begin);
    while (this.goesOnAfter(result)) {
      await this.beginNextReply();
      result = await reply(() => agent.resume("proceed", this.context));
    }
    return this.end(this.readResult(result));
  }

  /** How many replies the agent has added since it answered the user's last message. */
  private get repliesAlone(): number {
    const branch = chatStore.getState().getBranchMessages(this.chatId);
    // The answer to an agent's question is a hidden message, but it also comes from the user.
    const asked = branch.findLastIndex(
      (message) =>
        isUserMessage(message) &&
        (!message.messageData.isHidden || message.messageData.toolResultForCallId !== undefined),
    );
    return branch.slice(asked + 1).filter(isAssistantMessage).length - 1;
  }

  private findAgent = () => agentRegistry.get("CodingAgent");

  private get isCancelled(): boolean {
    return this.status === "cancelled";
  }

  private get planTasks() {
    return chatStore.getState().getChatStateBySession(this.chatId)?.approvedPlan?.tasks ?? [];
  }

  /** Whether the agent continues by itself: tasks are left, and its last reply is complete and not empty. */
  private goesOnAfter({ status }: AgentResult): boolean {
    if (status !== "needs_input" || this.isCancelled || !this.planTasks.some(isWaiting)) return false;
    const { getBranchMessages, getMessage } = chatStore.getState();
    // If the reply was empty, it was removed, and the one before it doesn't show how this turn ended.
    if (!getMessage(this.chatId, this.context.assistantMessageId ?? "")) return false;
    const last = getBranchMessages(this.chatId).findLast((message) => !isCompactMessage(message));
    return (
      last !== undefined && isAssistantMessage(last) && last.messageData.stopReason === "response_finish"
    );
  }

  private async beginNextReply(): Promise<void> {
    const { assistantMessageId = "", additionalContext } = this.context;
    const replyId = await addReply(this.chatId, {
      parentId: endOfBranchWith(this.chatId, assistantMessageId),
      isContinuation: true,
      turnToken: this.turnToken,
    });
    this.context = {
      ...this.context,
      assistantMessageId: replyId,
      images: [],
      fileAttachments: [],
      additionalContext: { ...additionalContext, isAutoContinuation: true },
    };
  }

  private readResult(result: AgentResult): WorkflowResult {
    if (result.status === "failed") return result;
    const tasks = this.planTasks;
    const isPlanDone = tasks.length > 0 && tasks.every(isDone);
    if (result.status === "needs_input" && !isPlanDone)
      return { status: "paused", userPrompt: result.userPrompt };
    const { getChatStateBySession, clearApprovedPlan } = chatStore.getState();
    const plan = getChatStateBySession(this.chatId)?.approvedPlan;
    if (plan) clearApprovedPlan(this.chatId);
    const codingResult = result.status === "completed" ? result.data : undefined;
    return { status: "completed", data: { type: "agentic_workflow", plan, codingResult } };
  }

  private end(result: WorkflowResult): WorkflowResult {
    if (!this.isCancelled) this.status = result.status;
    return result;
  }
}

const CANCELLED: AgentResult = { status: "needs_input", userPrompt: "Workflow was cancelled by user." };
