import type { ChatMessage } from "../../../contract";
import { findMessage } from "./messageList";

/** Finds the shown path through a chat's message tree. */

const timeOf = ({ timestamp }: ChatMessage): number => {
  const time = new Date(timestamp).getTime();
  return Number.isNaN(time) ? 0 : time;
};

/** Returns the newest message. Of messages with the same time, it's the last one in the list. */
const newest = (messages: readonly ChatMessage[]): ChatMessage | undefined => {
  let latest: ChatMessage | undefined;
  for (const message of messages) if (!latest || timeOf(message) >= timeOf(latest)) latest = message;
  return latest;
};

export const existingChildren = (messages: readonly ChatMessage[], parent: ChatMessage): ChatMessage[] =>
  parent.children_id.flatMap((id) => findMessage(messages, id) ?? []);

/** The path begins at the newest root. After a message without a selection, the newest child is shown. */
export function computeActiveBranchPath(
  messages: readonly ChatMessage[],
  selections: Readonly<Record<string, string>> = {},
): string[] {
  const roots = messages.filter(({ parent_id }) => !parent_id);
  if (roots.length === 0) return messages.map(({ id }) => id);
  const path = new Set<string>();
  for (let at = newest(roots); at && !path.has(at.id); ) {
    path.add(at.id);
    const children = existingChildren(messages, at);
    const selected = selections[at.id];
    at = children.find(({ id }) => id === selected) ?? newest(children);
  }
  return [...path];
}

/** The ids from the root to the message. The search stops if the parents form a loop. */
export function pathToMessage(
  messages: readonly ChatMessage[],
  messageId: string | null | undefined,
): string[] {
  const path = new Set<string>();
  for (
    let at = findMessage(messages, messageId);
    at && !path.has(at.id);
    at = findMessage(messages, at.parent_id)
  )
    path.add(at.id);
  return [...path].reverse();
}

export const selectionsOfPath = (path: readonly string[]): Record<string, string> =>
  Object.fromEntries(path.slice(1).map((id, index) => [path[index], id]));
