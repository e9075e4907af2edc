import { fileStateStore } from "./fileStateStore";
import type { FileDiff, MessageDiffState } from "./types";

const copies = new WeakMap<FileDiff, FileDiff>();

/** Edits are changed in place. This returns a copy, which stays the same object until the edit changes. */
export function copyOfDiff(diff: FileDiff): FileDiff {
  const known = copies.get(diff);
  if (known && isAlike(known, diff)) return known;
  const copy = { ...diff };
  copies.set(diff, copy);
  return copy;
}

export function isAlike<Fields extends object>(a: Fields, b: Fields): boolean {
  const names = new Set([...Object.keys(a), ...Object.keys(b)]) as Set<keyof Fields>;
  return [...names].every((name) => a[name] === b[name]);
}

/** One edit of a reply. The component is only redrawn when this edit changes. */
export const useFileDiff = (
  chatId: string,
  messageId: string,
  find: (state: MessageDiffState) => FileDiff | undefined,
): FileDiff | undefined =>
  fileStateStore(({ getDiffStateByMessage }) => {
    const state = getDiffStateByMessage(chatId, messageId);
    const diff = state && find(state);
    return diff && copyOfDiff(diff);
  });
