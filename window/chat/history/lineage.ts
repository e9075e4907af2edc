import type { ChatMessage } from "../../../contract";

/** Checks that the path begins at a root, and that each message in it is a child of the one before. */
export function validateConversationLineage(
  messages: readonly ChatMessage[],
  activeBranchPath: readonly string[],
): void {
  const byId = new Map(messages.map((message) => [message.id, message]));
  if (
    byId.size !== messages.length ||
    new Set(activeBranchPath).size !== activeBranchPath.length ||
    (messages.length > 0 && activeBranchPath.length === 0)
  )
    throw new Error("Invalid conversation lineage");
  let parent: ChatMessage | undefined;
  for (const id of activeBranchPath) {
    const message = byId.get(id);
    const follows = parent
      ? message?.parent_id === parent.id && parent.children_id.includes(id)
      : !message?.parent_id;
    if (!message || !follows) throw new Error("Conversation lineage does not match its messages");
    parent = message;
  }
}
