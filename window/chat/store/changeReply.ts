import type { AssistantMessageData, ChatMessage } from "../../../contract";
import { type AssistantMessage, isUserMessage } from "../messages/messageKinds";
import type { StoreParts } from "./parts";

/** Returns the reply's new data, or undefined to leave the reply unchanged. */
export type ReplyEdit = (
  data: AssistantMessageData,
  message: ChatMessage,
) => AssistantMessageData | undefined;

/**
 * Changes one reply in the window and stores it, either at once or together with other streamed updates. Returns
 * whether anything changed. This takes no longer in a long chat.
 */
export async function changeReply(
  { chats, history }: StoreParts,
  chatId: string,
  messageId: string,
  edit: ReplyEdit,
  { immediate = false } = {},
): Promise<boolean> {
  const change = history.beginChange(chatId, [messageId]);
  const message = chats.findMessage(chatId, messageId);
  if (!message || isUserMessage(message)) return false;
  const messageData = edit((message as AssistantMessage).messageData, message);
  if (!messageData) return false;
  const changed = { ...message, messageData };
  chats.replaceMessage(chatId, changed);
  await (immediate ? change.save([changed]) : change.collect([changed]));
  return true;
}
