import type { FileDiff, MessageDiffState } from "./fileDiffs";

/**
 * What changed of a chat's edits, by message id: a message's new and changed ones, or all that it has, or
 * null when none is left. Messages that aren't named stay as they are.
 */
export type FileDiffChanges = Record<string, (MessageDiffState & { isWhole?: boolean }) | null>;

const isSameEdit = ({ diffId: a }: FileDiff, { diffId: b }: FileDiff): boolean =>
  a.filepath === b.filepath && (a.toolCallId ?? "") === (b.toolCallId ?? "");

/** Goes to the host with the write of a file that the user decided on. */
export interface FileDiffRecord {
  project: string;
  chatId: string;
  changes: FileDiffChanges;
}

export function mergeFileDiffs(
  stored: Record<string, MessageDiffState>,
  changes: FileDiffChanges,
): Record<string, MessageDiffState> {
  const merged = { ...stored };
  for (const [messageId, change] of Object.entries(changes)) {
    if (!change) {
      delete merged[messageId];
      continue;
    }
    const { isWhole, fileDiffs: changed, ...state } = change;
    const fileDiffs = isWhole ? [] : [...(merged[messageId]?.fileDiffs ?? [])];
    for (const diff of changed) {
      const place = isWhole ? -1 : fileDiffs.findIndex((known) => isSameEdit(known, diff));
      fileDiffs.splice(place < 0 ? fileDiffs.length : place, 1, diff);
    }
    merged[messageId] = { ...state, fileDiffs };
  }
  return merged;
}
