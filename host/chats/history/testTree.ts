import type { ChatMessage } from "../../../contract";
import type { HistoryState } from "./historyState";
import { StoredMessage } from "./storedMessage";

/**
 * Makes small chat histories for tests. A message whose id begins with "u" is from the user, any other from the model.
 * Each message gets a later time than the one that was made before it.
 */

let time = 0;
export const message = (id: string, parent: string | null, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  format_ver: "v2",
  parent_id: parent,
  children_id: [],
  isUser: id.startsWith("u"),
  timestamp: new Date(++time),
  messageData: id.startsWith("u")
    ? { variants: { original: { text: id, createdAt: new Date(time) } }, images: [] }
    : { processingTime: 0, responseContent: [], isStreaming: true },
  ...more,
});
export const tree = (path: string[], ...messages: ChatMessage[]): HistoryState => {
  for (const { id, parent_id } of messages)
    messages.find((one) => one.id === parent_id)?.children_id.push(id);
  return { messages: messages.map(StoredMessage.of), activeBranchPath: path, revision: 7 };
};
