import type { ChatMessage } from "../../../contract";

/**
 * The positions of messages in each list. Lists are never changed in place, so their positions are calculated only
 * once. Replacing a message keeps them, so updating a reply takes no longer in a long chat.
 */
const positionsByList = new WeakMap<readonly ChatMessage[], ReadonlyMap<string, number>>();

function positionsOf(messages: readonly ChatMessage[]): ReadonlyMap<string, number> {
  const known = positionsByList.get(messages);
  if (known) return known;
  const positions = new Map<string, number>();
  for (const [index, { id }] of messages.entries()) if (!positions.has(id)) positions.set(id, index);
  positionsByList.set(messages, positions);
  return positions;
}

export const findMessage = (
  messages: readonly ChatMessage[] | undefined,
  messageId: string | null | undefined,
): ChatMessage | undefined =>
  messages && messageId ? messages[positionsOf(messages).get(messageId) ?? -1] : undefined;

export const positionOf = (messages: readonly ChatMessage[], messageId: string): number =>
  positionsOf(messages).get(messageId) ?? -1;

export function replaceMessages(
  messages: readonly ChatMessage[],
  ...replacements: readonly ChatMessage[]
): ChatMessage[] {
  const positions = positionsOf(messages);
  const list = [...messages];
  for (const message of replacements) {
    const position = positions.get(message.id);
    if (position !== undefined) list[position] = message;
  }
  positionsByList.set(list, positions);
  return list;
}
