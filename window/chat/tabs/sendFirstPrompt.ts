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

/** Sends a new chat's first message as a turn. The chat and its tab stay when that fails. */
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
  /** Puts the prompt into the new chat's composer, where it can be sent again, and tells the user why. */
  const giveBack = (reason: string) => {
    promptInputStore.getState().giveBack(chatId, [{ id, text: prompt }], projectPath);
    onPromptKept?.();
    useNotificationQueueStore.getState().showTransientError(reason);
  };
  if (!(await tabAppears(tabs, chatId))) {
    logger.error(LogCategory.CHAT, `TabStore: Aborting autoSend - tab ${chatId} never appeared in store`);
    return giveBack(i18n.t("chat:errors.notSent"));
  }
  logger.info(LogCategory.CHAT, "TabStore: Sending prompt to new chat: {}", prompt.slice(0, 50));
  try {
    // The host gets the prompt and the chat first. If this page is closed now, the next one finds both.
    const draft = { ...EMPTY_DRAFT, text: prompt };
    await attemptStep(() =>
      Promise.all([sendMessage(projectPath, chatId, draft, id), ensureChatExists(projectPath, chatId)]),
    );
    onPromptKept?.();
    // A model wrote the prompt if there's `sentAs`. Only the user's own words can call commands and skills.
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
    // If the message got into the chat, its reply there says what went wrong.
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

/** Tells the model where the chat came from, without putting all of that into its context. */
const parentChatNote = (chatId: string): string =>
  `[Parent chat context] This chat was spawned from parent chat ${chatId}. If (and only if) you need its context, pull it on demand with the SearchHistory tool: \`SearchHistory(chat_id: "${chatId}")\` reads it in full, \`SearchHistory(chat_id: "${chatId}", query: "…")\` searches within it. (Scripted Bash equivalent: \`"$VANTRE_SEARCH_HISTORY" --chat ${chatId}\`.)`;
