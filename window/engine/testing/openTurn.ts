/*
 * Brings a chat from openChat into the middle of a turn. The turn begins and the history is
 * accepted before the question is added, whose id then becomes the parent of the reply.
 */
import type { AssistantMessageData, ResponseContentItem } from "../../../contract";
import { chatStore } from "../../chat";
import { openChat } from "./openChat";

/** Opens a chat whose turn has begun, with an empty reply. */
export async function openTurn() {
  const chat = openChat();
  const { chatId, host } = chat;
  const store = chatStore.getState();
  const turnToken = store.beginTurn(chatId);
  store.acceptConversationSnapshot(chatId, host.historyOf(chatId));
  const question = await store.addUserMessage(chatId, { text: "Do it" });
  const { id: replyId } = await store.addAssistantStub(chatId, { streamJobId: "job", parentId: question.id });
  // Reads the store anew at each call, so tests see the reply as it is now, not as it was at
  // opening.
  const replyData = (id = replyId) =>
    chatStore.getState().getMessage(chatId, id)?.messageData as AssistantMessageData;
  const segments = (id?: string): ResponseContentItem[] => replyData(id)?.responseContent ?? [];
  return { ...chat, turnToken, replyId, replyData, segments };
}
