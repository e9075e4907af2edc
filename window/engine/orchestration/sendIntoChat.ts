/*
 * Picks between continuing the chat's run and starting a new turn, after loading the chat's
 * permission mode and turn modes. If the run can't go on, the same message begins a new turn
 * instead, unless it was stopped or has already arrived.
 */
import { allowsFileWrites } from "../../../contract";
import { chatStore, promptInputStore, wasSentInto } from "../../chat";
import { LogCategory, logger } from "../../core";
import { failureText } from "../stream/readFailure";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { continueWorkflow } from "./continueWorkflow";
import { handleUserMessage } from "./handleUserMessage";
import { watchForStop } from "./stops";
import type { ContinueOptions } from "./types";

/**
 * Sends a message that doesn't come from the chat's composer, in the chat's current modes. It continues the chat's
 * run if there is one, and otherwise begins a new turn.
 */
export async function sendIntoChat(
  chatId: string,
  text: string,
  { admission, ...options }: Omit<ContinueOptions, "permissionMode"> = {},
): Promise<void> {
  const { ensureChatPermissionsHydrated, getChatStateBySession } = chatStore.getState();
  const storedMode = await ensureChatPermissionsHydrated(chatId);
  const { permissionMode = storedMode, activeWorkflowRunId } = getChatStateBySession(chatId) ?? {};
  const { workflowMode } = await promptInputStore.getState().recallTurnModes(chatId);
  // Both attempts share these ids, which is how the first one can be recognised in the chat. A
  // caller's `sentAs` replaces the random one.
  const message = { sentAs: [crypto.randomUUID()], ...options, permissionMode };
  const run = workflowMode === "manual" ? undefined : orchestratorEngine.getWorkflow(activeWorkflowRunId);
  if (run) {
    const wasStopped = watchForStop(chatId);
    try {
      // The `await` is needed: without it, a rejection would skip the catch below.
      return await continueWorkflow(run.runId, text, { ...message, admission });
    } catch (error) {
      const messages = chatStore.getState()._messagesBySession.get(chatId) ?? [];
      // Sending again here would undo the user's stop or put the message in the chat twice.
      if (wasStopped() || wasSentInto(messages, message.sentAs[0])) throw error;
      logger.warn(
        LogCategory.CHAT,
        "The run of chat {} can't go on; starting a new turn: {}",
        chatId,
        failureText(error, "unknown"),
      );
    }
  }
  // A reservation that the failed attempt has already claimed isn't passed on. Without a
  // permission mode, file editing is off.
  await handleUserMessage({
    ...message,
    sessionId: chatId,
    userText: text,
    workflowMode,
    fileEditingAllowed: permissionMode !== undefined && allowsFileWrites(permissionMode),
    admission: admission?.isClaimed ? undefined : admission,
  });
}
