import {
  type AppendConversationNodeRequest,
  type ChatMessage,
  type CompactMessageData,
  hostText,
  STALE_REVISION,
  type UserMessageData,
} from "../../../contract";
import type { HistoryContent, HistoryState } from "./historyState";
import { pathTo } from "./lineage";
import { StoredMessage } from "./storedMessage";

/**
 * Adds a message to a chat's tree of messages, in which each reply is a child of its question. The user sees one branch
 * of the tree, which then ends with the new message. Returns undefined if the tree already has the message.
 */
export function appendNode(
  now: HistoryState,
  request: Pick<AppendConversationNodeRequest, "message" | "parentId" | "parentVariant" | "expectedRevision">,
): HistoryContent | undefined {
  const { message, parentVariant } = request;
  if (!message?.id) throw new Error("A message needs an id.");
  if (now.messages.some(({ id }) => id === message.id)) return undefined;
  const parentId = message.isCompact ? placeOfSummary(now, request) : placeOf(now, request);
  const parent = now.messages.find(({ id }) => id === parentId);
  if (parentId && !parent) throw new Error(hostText("chatIsAnother"));

  const messages = now.messages.map((other) =>
    other === parent ? StoredMessage.of(withReply(other, message.id, parentVariant)) : other,
  );
  messages.push(StoredMessage.of({ ...message, parent_id: parentId }));
  const followsLeaf = parentId === (now.activeBranchPath.at(-1) ?? null);
  const ancestors = followsLeaf ? now.activeBranchPath : pathTo(now.messages, parentId);
  return { messages, activeBranchPath: [...ancestors, message.id] };
}

/**
 * Returns the id of a new message's parent. If the request names no parent for a user's message, the message begins a
 * new branch at the root of the tree (null).
 *
 * There is one exception: the last message on screen may be a question without a reply. The new message then gets the
 * same parent as this question, so that the messages before the question stay on screen.
 */
function placeOf(
  now: HistoryState,
  { message, parentId }: Pick<AppendConversationNodeRequest, "message" | "parentId">,
): string | null {
  const parent = message.parent_id || parentId || null;
  if (parent || !message.isUser) return parent;
  const leaf = now.messages.find(({ id }) => id === now.activeBranchPath.at(-1));
  return leaf?.isUser ? leaf.parent_id : null;
}

/**
 * A summary of earlier messages is added below the last message on screen. Returns that message's id. Throws if the
 * user has meanwhile switched to a branch without the summarised messages.
 */
function placeOfSummary(
  now: HistoryState,
  { message, expectedRevision }: Pick<AppendConversationNodeRequest, "message" | "expectedRevision">,
): string | null {
  const covered = (message.messageData as CompactMessageData).compactedRange?.compactedMessageIds ?? [];
  const shown = new Set(now.activeBranchPath);
  const hasMovedOn = expectedRevision !== undefined && expectedRevision !== now.revision;
  if (hasMovedOn && covered.some((id) => !shown.has(id)))
    throw new Error(`${STALE_REVISION}: the summarised messages are no longer shown.`);
  return now.activeBranchPath.at(-1) ?? null;
}

function withReply(
  { message: parent, children_id }: StoredMessage,
  replyId: string,
  variant: AppendConversationNodeRequest["parentVariant"],
): ChatMessage {
  const linked = { ...parent, children_id: [...children_id, replyId] };
  if (!variant || !parent.isUser) return linked;
  const data = parent.messageData as UserMessageData;
  const answered = { ...variant, isDefault: false, createdAt: new Date() };
  return { ...linked, messageData: { ...data, variants: { ...data.variants, [replyId]: answered } } };
}
