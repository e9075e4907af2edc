import { changeBetween } from "../../../contract/valueChange";
import { StoredMessage, type TreeNode } from "./storedMessage";

const LOST = "[This message was damaged on the disk and can't be shown.]";

/** Makes a message that takes the place of a damaged one, so that its replies stay where they were. */
export function standIn({ id, parent_id, children_id, isUser, time }: TreeNode): StoredMessage {
  const timestamp = new Date(time);
  return StoredMessage.of({
    id,
    parent_id,
    children_id,
    isUser,
    format_ver: "v2",
    timestamp,
    messageData: isUser
      ? { variants: { original: { text: LOST, createdAt: timestamp } }, images: [] }
      : {
          processingTime: 0,
          isStreaming: false,
          stopReason: "error",
          responseContent: [{ type: "raw_text", content: LOST }],
        },
  });
}

export const isStandIn = (message: StoredMessage): boolean =>
  !changeBetween(message.message.messageData, standIn(message.node).message.messageData);
