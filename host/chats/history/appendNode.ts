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

/** Adds a message to the tree. The shown branch then ends with this message. */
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
 * Returns the id of a new message's parent. A question without a parent is placed beside the unanswered one before it.
 * As a new root of the tree, it would hide all earlier messages.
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

/** Returns the id of a summary's parent, the last shown message. Throws if the user has left the summarised branch. */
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
