import { randomUUID } from "node:crypto";
import type { ChatMessage, ConversationSnapshot } from "../../contract";
import type { SocketClient } from "./socketClient";

/** What the user said, and the content of the reply to it. */
interface Texts {
  question(number: number): string;
  answer(number: number): unknown[];
}

/** A conversation as a window stores it, with `length` messages. */
export function makeConversation(
  length: number,
  { question, answer }: Texts,
): Pick<ConversationSnapshot, "messages" | "activeBranchPath"> {
  const path = Array.from({ length }, () => randomUUID());
  const messages = path.map((id, index) => {
    const isUser = index % 2 === 0;
    const number = Math.floor(index / 2);
    return {
      id,
      format_ver: "v2",
      parent_id: path[index - 1] ?? null,
      children_id: path.slice(index + 1, index + 2),
      isUser,
      timestamp: new Date(),
      messageData: isUser
        ? { variants: { original: { text: question(number), createdAt: new Date() } }, images: [] }
        : { processingTime: 5, responseContent: answer(number), isStreaming: false },
    } as unknown as ChatMessage;
  });
  return { messages, activeBranchPath: path };
}

/** Puts a chat with such a conversation into a project. */
export async function storeChat(
  client: SocketClient,
  project: string,
  title: string,
  ...conversation: Parameters<typeof makeConversation>
): Promise<void> {
  const { messages, activeBranchPath } = makeConversation(...conversation);
  const chatId = await client.request("chat:create-chat", project, title, randomUUID());
  await client.request(
    "chat:save-chat-messages-with-active-path",
    project,
    chatId,
    messages,
    activeBranchPath,
  );
}
