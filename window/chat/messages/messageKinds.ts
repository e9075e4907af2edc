/*
 * Tells the three kinds of messages apart by the flags isCompact and isUser, and narrows the type
 * of messageData to match. The data itself isn't looked at to decide the kind.
 */
import type {
  AssistantMessageData,
  ChatMessage,
  CompactMessageData,
  UserMessageData,
} from "../../../contract";

export type UserMessage = ChatMessage & { messageData: UserMessageData };
export type AssistantMessage = ChatMessage & { messageData: AssistantMessageData };
export type CompactMessage = ChatMessage & { messageData: CompactMessageData };

export const isCompactMessage = (message: ChatMessage): message is CompactMessage =>
  message.isCompact === true;
/**
 * Doesn't look at isCompact, so code that treats compact messages differently must check for those
 * first.
 */
export const isUserMessage = (message: ChatMessage): message is UserMessage => message.isUser;
/** Whether the chat contains the message that the user sent with this id. */
export const wasSentInto = (messages: readonly ChatMessage[], id: string | undefined): boolean =>
  id !== undefined &&
  messages.some((message) => isUserMessage(message) && message.messageData.sentAs?.includes(id));
export const isAssistantMessage = (message: ChatMessage): message is AssistantMessage =>
  !message.isUser && !isCompactMessage(message);
