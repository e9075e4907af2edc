import type { ChatMessage } from "../../../contract";
import { chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";

/** What the project's memory holds, for the model to know at the start of a turn. */
export async function lookUpMemoryReminder(projectPath: string): Promise<string | null> {
  try {
    return (await window.memoryAPI?.getReminderState(projectPath)) || null;
  } catch (error) {
    logger.warn(LogCategory.CHAT, "[Memory] reminder lookup skipped: {}", String(error));
    return null;
  }
}

/** Puts the reminder before the message's text, when the chat hasn't seen it yet. Answers the new text. */
export async function addMemoryReminder(
  chatId: string,
  message: ChatMessage,
  text: string,
  reminder: string | null,
): Promise<string> {
  const { getChatStateBySession, setUserMessageLlmTextOverride, updateChatState } = chatStore.getState();
  if (!reminder || reminder === getChatStateBySession(chatId)?.lastMemoryReminder) return text;
  const withReminder = `${reminder}\n\n${text}`;
  if (await setUserMessageLlmTextOverride(chatId, message.id, withReminder))
    updateChatState({ lastMemoryReminder: reminder }, chatId);
  else
    logger.warn(
      LogCategory.CHAT,
      "Memory reminder override did not store for message {}; leaving change-gate unadvanced",
      message.id,
    );
  return withReminder;
}
