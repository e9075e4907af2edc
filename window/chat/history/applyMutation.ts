/*
 * Applies a recorded change to a snapshot of a conversation, or throws without touching the
 * snapshot. Field updates come first, then deletions, then the active path, and the resulting tree
 * is validated at the end. Each step compares the present state with the recorded one: what is
 * already done is skipped, and what fits neither state is a conflict.
 */
import type { ChatMessage, ConversationSnapshot } from "../../../contract";
import { STRUCTURAL_MESSAGE_FIELDS } from "./buildMutation";
import { HistoryError } from "./errors";
import { validateConversationLineage } from "./lineage";
import { mergeToolPayloadChanges } from "./mergeToolPayloads";
import type { ConversationMutation, FieldChange } from "./mutation";
import { historyValuesEqual, isRecord, presencesEqual, readFieldPath } from "./values";

export interface AppliedMutation extends ConversationSnapshot {
  changed: boolean;
}

/** Applies a change to a snapshot. Messages that don't change stay the same objects. */
export function applyMutationToSnapshot(
  snapshot: ConversationSnapshot,
  { updates, deletes = [], activePath }: ConversationMutation,
): AppliedMutation {
  // Holds the working versions. Several updates of one message build on each other, and deletions
  // are compared with the updated message.
  const byId = new Map(snapshot.messages.map((message) => [message.id, message]));
  let changed = false;

  for (const { messageId, fields } of updates) {
    let message = byId.get(messageId);
    if (!message) throw new Error(HistoryError.Conflict);
    for (const field of fields) {
      const present = readFieldPath(message, field.path);
      if (presencesEqual(present, field.after)) continue;
      // If the field holds neither the old nor the new value, the change can still fit when the
      // host only replaced tool payloads.
      const fitting = presencesEqual(present, field.before) ? field : mergeToolPayloadChanges(present, field);
      if (!fitting) throw new Error(HistoryError.Conflict);
      message = setFieldAtPath(message, fitting);
      changed = true;
    }
    byId.set(messageId, message);
  }

  // Collected before the loop, so that a parent can be listed before its children.
  const deletedIds = new Set(deletes.map(({ messageId }) => messageId));
  for (const { messageId, before } of deletes) {
    const message = byId.get(messageId);
    if (!message) continue;
    // The whole message must match, or a change made in the meantime would be deleted unnoticed.
    if (!historyValuesEqual(message, before) || !message.children_id.every((id) => deletedIds.has(id)))
      throw new Error(HistoryError.Conflict);
    changed = true;
  }

  const messages = snapshot.messages.flatMap(({ id }) => {
    const message = byId.get(id);
    if (!message || deletedIds.has(id)) return [];
    if (message.parent_id && deletedIds.has(message.parent_id)) throw new Error(HistoryError.Conflict);
    // Parents lose their deleted children here, because field updates may not touch children_id.
    if (!message.children_id.some((child) => deletedIds.has(child))) return message;
    return { ...message, children_id: message.children_id.filter((child) => !deletedIds.has(child)) };
  });

  let { activeBranchPath } = snapshot;
  if (activePath && !historyValuesEqual(activeBranchPath, activePath.after)) {
    if (!historyValuesEqual(activeBranchPath, activePath.before)) throw new Error(HistoryError.Conflict);
    activeBranchPath = [...activePath.after];
    // Without a new path, a deleted message must not be on the present one.
    changed = true;
  } else if (!activePath && activeBranchPath.some((id) => deletedIds.has(id)))
    throw new Error(HistoryError.Conflict);

  // Runs even if nothing changed, and also catches a new path that names a deleted message.
  validateConversationLineage(messages, activeBranchPath);
  return { messages, activeBranchPath, revision: snapshot.revision, changed };
}

/**
 * Refused at every depth of a path, whereas structural fields are only looked for at its
 * beginning.
 */
const FORBIDDEN_KEYS = ["__proto__", "prototype", "constructor", "ref"];

/** Sets or removes one field of a message. Everything outside the field's path stays the same object. */
export function setFieldAtPath(message: ChatMessage, { path, after }: FieldChange): ChatMessage {
  if (
    path.length === 0 ||
    STRUCTURAL_MESSAGE_FIELDS.includes(path[0]) ||
    path.some((key) => FORBIDDEN_KEYS.includes(key))
  )
    throw new Error(HistoryError.Structural);
  // Copies each object along the path and keeps its other fields. The value in "before" isn't
  // checked here, so the caller has to compare it first.
  const set = (holder: unknown, [key, ...rest]: string[]): Record<string, unknown> => {
    if (!isRecord(holder)) throw new Error(HistoryError.Conflict);
    if (rest.length > 0)
      return { ...holder, [key]: set(Object.hasOwn(holder, key) ? holder[key] : undefined, rest) };
    // A removed field leaves no key behind, not even one that holds undefined.
    const { [key]: _, ...others } = holder;
    return after.exists ? { ...holder, [key]: after.value } : others;
  };
  return set(message, path) as unknown as ChatMessage;
}
