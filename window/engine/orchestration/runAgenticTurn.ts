/*
 * Takes a prepared turn through to a workflow run: it adds the reply, gathers the agent's context
 * together with any paused run, and hands both to the engine in one call. Until `endPreparation`
 * is called, a stop can reach the turn only as a flag on `turn.preparing`, so the flag is read
 * after the last wait before that call.
 */
import type { PersistedWorkflowState } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import type { TurnContext } from "../agents/types";
import { isStudioPromptKey, systemPromptKeyFor } from "../prompts/systemPromptKeyFor";
import { addReply } from "../reply/addReply";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { buildAgentContext } from "./buildAgentContext";
import type { PreparedTurn } from "./preparedTurn";

/** Runs the turn as part of a workflow run, and returns the run's id. */
export async function runAgenticTurn(turn: PreparedTurn): Promise<string> {
  const { request, chatId, projectPath, turnToken, input, userMessageId, modelText } = turn;
  const { agentRole, systemPreamble, parentUserMessageId, inlineSkillActivations } = request;
  const isRerun = parentUserMessageId !== undefined;
  const { text, llmTextOverride, images, fileAttachments } = input;
  const replyId = await addReply(
    chatId,
    {
      turnToken,
      parentId: userMessageId,
      ...(isRerun && { parentVariantSnapshot: { text, llmTextOverride, images, fileAttachments } }),
    },
    inlineSkillActivations,
  );
  // Neither lookup needs the other's result. A failed read of the stored run gives null, so it
  // doesn't fail the turn.
  const [context, earlier] = await Promise.all([
    buildAgentContext(chatId, projectPath, request),
    loadWorkflowState(projectPath, chatId, userMessageId),
  ]);
  if (turn.preparing.isStopRequested) return turn.endStopped(replyId);

  const promptKey = systemPromptKeyFor({ sessionId: chatId, additionalContext: { agentRole } });
  // The turn's own values come after the spread, so they replace entries of the same name in the
  // built context, even where the turn's value is undefined.
  const additionalContext: TurnContext = {
    ...context.additionalContext,
    preparationToken: turnToken,
    permissionMode: turn.permissionMode,
    fileEditingAllowed: turn.fileEditingAllowed,
    studioBrief: isStudioPromptKey(promptKey),
    agentRole,
    systemPreamble,
    userMessage: modelText,
  };
  // Nothing is awaited between the stop check and this call, so no stop can slip in between and be
  // lost.
  turn.endPreparation();
  // A paused run keeps its id, and a missing or blank id gets a new one. The run counts as resumed
  // only if a snapshot was stored, not merely an id.
  const { runId } = await orchestratorEngine.runWorkflow({
    runId: earlier?.runId.trim() || newRunId(),
    isResumed: Boolean(earlier?.snapshot),
    turnToken,
    context: {
      ...context,
      additionalContext,
      assistantMessageId: replyId,
      parentUserMessageId: userMessageId,
      images,
      fileAttachments,
    },
  });
  return runId;
}

/**
 * The time is followed by nine hex digits, so ids made in the same millisecond still differ: a
 * UUID that starts with 3f2a9c01-b7d4 contributes 3f2a9c01b.
 */
const newRunId = (): string =>
  `workflow-${Date.now()}-${crypto.randomUUID().replaceAll("-", "").slice(0, 9)}`;

/** Reads the chat's paused run, which is stored with the previous message, so that a new message can continue it. */
async function loadWorkflowState(
  projectPath: string,
  chatId: string,
  messageId: string,
): Promise<PersistedWorkflowState | null> {
  // State in memory wins over stored state.
  const message = chatStore.getState().getMessage(chatId, messageId);
  if (message?.workflowState) return message.workflowState;
  try {
    const load = (id: string) => chatPersistence.loadWorkflowStateForPath(projectPath, chatId, id);
    // The message's own state is tried first, then its parent's.
    return (await load(messageId)) ?? (message?.parent_id ? await load(message.parent_id) : null);
  } catch (error) {
    logger.error(LogCategory.CHAT, "❌ Failed to load workflow state: {}", String(error));
    return null;
  }
}
