import { getHostErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { attemptStep } from "../attempt";
import { sendMessage } from "../input/drafts";
import { EMPTY_DRAFT, effectiveWorkflowMode } from "../input/promptInput";
import { promptInputStore } from "../input/promptInputStore";
import { wasSentInto } from "../messages/messageKinds";
import { needs } from "../needs";
import { ensureChatExists } from "../persistence/materialize";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";
import type { AddChatOptions } from "./types";

const POLL_MS = 50;
const TAB_LIMIT_MS = 2000;

/** Sends a new chat's first message. If that fails, the chat and its tab stay open. */
export async function sendFirstPrompt(
  tabs: TabAccess,
  chatId: string,
  projectPath: string,
  prompt: string,
  {
    sourceChatId,
    sourceSessionId,
    sentAs,
    mode = "agentic",
    autoAcceptEdits = false,
    permissionMode,
    onPromptKept,
  }: AddChatOptions,
): Promise<void> {
  const id = sentAs ?? crypto.randomUUID();
  /** Without a host, the next page wouldn't find the new chat, so the caller has to keep the prompt. */
  const keep = (stored?: Promise<void>) =>
    attemptStep(async () => {
      await Promise.all([stored, ensureChatExists(projectPath, chatId)]);
      onPromptKept?.();
    });
  /** Returns the prompt to the new chat's composer, where it can be sent again, and shows the reason. */
  const giveBack = (reason: string) => {
    promptInputStore.getState().giveBack(chatId, [{ id, text: prompt }], projectPath);
    void keep();
    useNotificationQueueStore.getState().showTransientError(reason);
  };
  if (!(await tabAppears(tabs, chatId))) {
    logger.error(LogCategory.CHAT, `TabStore: Aborting autoSend - tab ${chatId} never appeared in store`);
    return giveBack(i18n.t("chat:errors.notSent"));
  }
  logger.info(LogCategory.CHAT, "TabStore: Sending prompt to new chat: {}", prompt.slice(0, 50));
  try {
    // The prompt and the chat are stored first, so that the next page finds both if this one is closed now.
    await keep(sendMessage(projectPath, chatId, { ...EMPTY_DRAFT, text: prompt }, id));
    // With `sentAs`, a model wrote the prompt. Only the user's own text can use commands and skills.
    const message: Awaited<ReturnType<typeof needs.readPrompt>> = sentAs
      ? { userText: prompt }
      : await needs.readPrompt(chatId, prompt, { project: projectPath });
    const { userText, llmTextOverride = userText } = message;
    if (llmTextOverride !== prompt)
      logger.info(
        LogCategory.CHAT,
        `TabStore: Expanded slash command: ${prompt.split(/\s/, 1)[0]} -> ${llmTextOverride.length} chars`,
      );
    if (sourceSessionId) {
      chatStore.getState().cloneMessagesIntoSession(sourceSessionId, chatId);
      await chatStore.getState().storeClonedMessages(chatId);
    }
    const { settleIn, turnModesOf } = promptInputStore.getState();
    const source = sourceChatId && turnModesOf(sourceChatId).workspaceMode;
    const workspaceMode = source || tabs.get().workspaceMode;
    settleIn(chatId, workspaceMode);
    await needs.handleUserMessage({
      sessionId: chatId,
      ...message,
      sentAs: [id],
      ...(sourceChatId && { llmTextOverride: `${parentChatNote(sourceChatId)}\n\n${llmTextOverride}` }),
      currentPath: projectPath,
      workflowMode: effectiveWorkflowMode(mode, workspaceMode),
      fileEditingAllowed: autoAcceptEdits,
      permissionMode: permissionMode ?? undefined,
    });
  } catch (error) {
    logger.error(LogCategory.CHAT, "TabStore: Failed to send prompt to new chat: {}", String(error));
    // If the message got into the chat, the reply there shows the error.
    const messages = chatStore.getState()._messagesBySession.get(chatId) ?? [];
    if (!wasSentInto(messages, id)) giveBack(getHostErrorMessage(error));
  }
}

async function tabAppears(tabs: TabAccess, chatId: string): Promise<boolean> {
  const limit = Date.now() + TAB_LIMIT_MS;
  while (!tabs.findTab(chatId)) {
    if (Date.now() >= limit) return false;
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
  }
  return true;
}

/** Tells the model which chat started this one, without adding that chat's messages to the prompt. */
const parentChatNote = (chatId: string): string =>
  `[Parent chat context] This chat was spawned from parent chat ${chatId}. If (and only if) you need its context, pull it on demand with the SearchHistory tool: \`SearchHistory(chat_id: "${chatId}")\` reads it in full, \`SearchHistory(chat_id: "${chatId}", query: "…")\` searches within it. (Scripted Bash equivalent: \`"$VANTRE_SEARCH_HISTORY" --chat ${chatId}\`.)`;
