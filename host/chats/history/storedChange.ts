import type { ChatMessage } from "../../../contract";
import { applyChange, changeBetween, type ValueChange } from "../../../contract/valueChange";
import { differingMessages, type HistoryContent, type HistoryState } from "./historyState";
import { StoredMessage } from "./storedMessage";

/**
 * A change of a chat's history. The file of a history has one line for each change. The change refers to messages by
 * their ids, so it can still be applied if earlier lines of the file are damaged.
 */
export interface StoredChange {
  revision: number;
  removed?: string[];
  changed?: [id: string, change: ValueChange][];
  added?: ChatMessage[];
  /**
   * The ids of all messages in their order. It's missing if the old messages keep their order and the new ones come
   * after them.
   */
  order?: string[];
  /**
   * The new end of `activeBranchPath`, which lists the ids of the messages that the user sees. It begins with some ids
   * that the old path has too, and replaces everything from there. If it begins with null, it replaces the whole path.
   */
  shown?: (string | null)[];
}

/**
 * `shown` begins with this many unchanged ids. One would be enough to apply the change. The others help to rebuild a
 * damaged history: they tell which message came before a lost one.
 */
const SHOWN_BEFORE = 4;

/**
 * Compares two states of a history, and returns the difference in the form in which it's stored. `change` is the same
 * difference in the form that is sent to Vantre's windows. It's used to avoid comparing most messages again.
 */
export function toStoredChange(
  before: HistoryContent,
  after: HistoryState,
  change: ValueChange,
): StoredChange {
  const { start, from, to } = differingMessages(before.messages, after.messages);
  const former = new Map(from.map((message, index) => [message.id, { message, index: start + index }]));
  const kept = new Set(to.map(({ id }) => id));
  const removed = from.flatMap(({ id }) => (kept.has(id) ? [] : id));
  const added = to.filter(({ id }) => !former.has(id));
  const known = changesInPlace(change);
  const changed = to.flatMap((message): [string, ValueChange][] => {
    const old = former.get(message.id);
    if (!old || old.message === message) return [];
    const isInPlace = after.messages[old.index] === message;
    const inner = (isInPlace && known.get(old.index)) || changeBetween(old.message.message, message.message);
    return inner ? [[message.id, inner]] : [];
  });
  const inOrder = [...from.filter(({ id }) => kept.has(id)), ...added];
  const areNewLast = added.length === 0 || start + from.length === before.messages.length;
  const isInOrder = areNewLast && inOrder.every(({ id }, index) => id === to[index].id);
  const shown = endOfPath(before.activeBranchPath, after.activeBranchPath);
  return {
    revision: after.revision,
    ...(removed.length > 0 && { removed }),
    ...(changed.length > 0 && { changed }),
    ...(added.length > 0 && { added: added.map(({ message }) => message) }),
    ...(!isInOrder && { order: after.messages.map(({ id }) => id) }),
    ...(shown && { shown }),
  };
}

/** Returns the changes of those messages that keep their position in the list. The keys are these positions. */
function changesInPlace(change: ValueChange): Map<number, ValueChange> {
  const messages = "fields" in change ? change.fields.messages : undefined;
  if (!messages || !("items" in messages)) return new Map();
  const { items, splice } = messages;
  return new Map(items?.filter(([index]) => !splice || index < splice.at));
}

function endOfPath(before: string[], after: string[]): StoredChange["shown"] {
  const difference = after.findIndex((id, index) => id !== before[index]);
  if (difference < 0 && after.length === before.length) return undefined;
  const start = (difference < 0 ? after.length : difference) - SHOWN_BEFORE;
  return start < 0 ? [null, ...after] : after.slice(start);
}

/** Throws if a changed message doesn't exist. */
export function applyStoredChange(history: HistoryState, stored: StoredChange): HistoryState {
  const { revision, removed, changed = [], added = [], order, shown } = stored;
  const gone = new Set(removed);
  let messages = history.messages.filter(({ id }) => !gone.has(id));
  for (const [id, change] of changed) {
    const index = messages.findLastIndex((message) => message.id === id);
    messages[index] = StoredMessage.of(applyChange(messages[index].message, change) as ChatMessage);
  }
  messages.push(...added.map(StoredMessage.of));
  if (order) {
    const byId = new Map(messages.map((message) => [message.id, message]));
    messages = order.flatMap((id) => byId.get(id) ?? []);
  }
  return { revision, messages, activeBranchPath: withEnd(history.activeBranchPath, shown) };
}

function withEnd(path: string[], shown: StoredChange["shown"]): string[] {
  if (!shown) return path;
  const [first, ...rest] = shown;
  return first === null
    ? (rest as string[])
    : [...path.slice(0, path.indexOf(first)), ...(shown as string[])];
}
