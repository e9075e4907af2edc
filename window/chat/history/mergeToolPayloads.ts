/*
 * Rescues a change of a reply's content when the host has filled in tool payloads in the meantime.
 * It first pairs the host's items with the recorded old ones and notes the payloads that differ,
 * then puts these into the window's new list. Undefined means that no merge is possible, which the
 * caller treats as a conflict.
 */
import type { FieldChange, PresenceValue } from "./mutation";
import { historyValuesEqual, isRecord } from "./values";

interface ToolItem {
  type: "tool_event";
  content: { toolCallId: string; payload?: unknown };
}

const isToolItem = (item: unknown): item is ToolItem =>
  isRecord(item) &&
  item.type === "tool_event" &&
  isRecord(item.content) &&
  typeof item.content.toolCallId === "string";

const withPayload = (item: ToolItem, payload: unknown): ToolItem => ({
  ...item,
  content: { ...item.content, payload },
});

/**
 * Merges the window's change of a reply with the host's. This is only possible if the host changed nothing but the
 * payloads of tool events. The host's payloads are kept, and the window's other changes are applied.
 */
export function mergeToolPayloadChanges(
  present: PresenceValue,
  change: FieldChange,
): FieldChange | undefined {
  // A missing value becomes false here and is then refused by the array check.
  const now = present.exists && present.value;
  const before = change.before.exists && change.before.value;
  const after = change.after.exists && change.after.value;
  if (change.path.at(-1) !== "responseContent") return undefined;
  if (!Array.isArray(now) || !Array.isArray(before) || !Array.isArray(after)) return undefined;
  // Items are paired by position, so the host may not have added or removed any.
  if (now.length !== before.length) return undefined;

  const replaced: { toolCallId: string; old: unknown; payload: unknown }[] = [];
  for (const [index, old] of before.entries()) {
    const item: unknown = now[index];
    if (historyValuesEqual(item, old)) continue;
    if (!isToolItem(old) || !isToolItem(item)) return undefined;
    const { payload } = item.content;
    // With the host's payload put into the old item, any remaining difference lies outside the
    // payload and prevents the merge.
    if (!historyValuesEqual(item, withPayload(old, payload))) return undefined;
    replaced.push({ toolCallId: old.content.toolCallId, old: old.content.payload, payload });
  }

  const merged = after.map((item: unknown) => {
    if (!isToolItem(item)) return item;
    const { toolCallId, payload } = item.content;
    // The old payload must match too, so a payload that the window changed itself is kept.
    const match = replaced.find((r) => r.toolCallId === toolCallId && historyValuesEqual(r.old, payload));
    return match ? withPayload(item, match.payload) : item;
  });
  return { ...change, after: { exists: true, value: merged } };
}
