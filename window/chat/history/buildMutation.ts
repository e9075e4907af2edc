import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { HistoryError } from "./errors";
import type { ActivePathChange, ConversationMutation, FieldChange } from "./mutation";
import { historyValuesEqual, isRecord, presencesEqual, readFieldPath } from "./values";

export const STRUCTURAL_MESSAGE_FIELDS: readonly string[] = [
  "id",
  "parent_id",
  "children_id",
  "format_ver",
  "isUser",
];

export interface MutationOptions {
  deletedMessageIds?: readonly string[];
  activePath?: ActivePathChange;
}

export interface HistoryBase {
  messages: readonly ChatMessage[];
  activeBranchPath: string[];
}

/**
 * Finds the differences between the base and the changed messages. The result may share objects with the messages,
 * since these are never changed in place.
 */
export function buildConversationMutation(
  base: HistoryBase,
  changed: readonly ChatMessage[],
  { deletedMessageIds = [], activePath }: MutationOptions = {},
): ConversationMutation {
  const known = new Map(base.messages.map((message) => [message.id, message]));
  const updates = changed.flatMap((message) => {
    const before = known.get(message.id);
    if (!before) throw new Error(HistoryError.Structural);
    const fields = findChanges(before, message);
    if (fields.some(({ path }) => STRUCTURAL_MESSAGE_FIELDS.includes(path[0])))
      throw new Error(HistoryError.Structural);
    return fields.length ? { messageId: message.id, fields } : [];
  });
  const deletes = deletedMessageIds.map((messageId) => {
    const before = known.get(messageId);
    if (!before) throw new Error(HistoryError.Conflict);
    return { messageId, before };
  });
  if (activePath && !historyValuesEqual(activePath.before, base.activeBranchPath))
    throw new Error(HistoryError.Conflict);
  return { updates, ...(deletes.length && { deletes }), ...(activePath && { activePath }) };
}

/** Finds the smallest fields that differ. A list is compared as a whole. */
function findChanges(before: ChatMessage, after: ChatMessage): FieldChange[] {
  const changes: FieldChange[] = [];
  const visit = (old: object, now: object, path: string[]): void => {
    if (old === now) return;
    for (const key of new Set([...Object.keys(old), ...Object.keys(now)])) {
      if (key === "ref") continue;
      const a = readFieldPath(old, [key]);
      const b = readFieldPath(now, [key]);
      if (a.exists && b.exists && isRecord(a.value) && isRecord(b.value))
        visit(a.value, b.value, [...path, key]);
      else if (!presencesEqual(a, b)) changes.push({ path: [...path, key], before: a, after: b });
    }
  };
  visit(before, after, []);
  return changes;
}

/** The part of the host's history that the window needs for preparing a change. */
export interface AcknowledgedHistory extends Pick<ConversationSnapshot, "activeBranchPath" | "revision"> {
  messageIds: ReadonlySet<string>;
}

export const acknowledgeSnapshot = (snapshot: ConversationSnapshot): AcknowledgedHistory => ({
  revision: snapshot.revision,
  activeBranchPath: snapshot.activeBranchPath,
  messageIds: new Set(snapshot.messages.map(({ id }) => id)),
});

export type MutationBuilder = (
  changed: readonly ChatMessage[],
  options?: MutationOptions,
) => ConversationMutation;

/**
 * Call this before changing messages. The returned function then compares them with their changed versions. The
 * window's messages may be newer than the host's, but a change can only affect messages that the host has.
 */
export function mutationBuilderFromSnapshot(
  { activeBranchPath, messageIds }: AcknowledgedHistory,
  messages: readonly ChatMessage[],
): MutationBuilder {
  const base: HistoryBase = { activeBranchPath, messages };
  return (changed, options) => {
    const mutation = buildConversationMutation(base, changed, options);
    if (!mutation.updates.every(({ messageId }) => messageIds.has(messageId)))
      throw new Error(HistoryError.Conflict);
    return mutation;
  };
}
