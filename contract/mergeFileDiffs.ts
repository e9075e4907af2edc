import type { AcceptedMap, FileDiff, MessageDiffState } from "./fileDiffs";

/**
 * Changes to a chat's edits, by message id. Each record holds the message's new and changed edits, or all of its edits
 * if `isWhole` is set. null means that the message has no edits any more.
 */
export type FileDiffChanges = Record<string, (MessageDiffState & { isWhole?: boolean }) | null>;

export const isSameEdit = ({ diffId: a }: FileDiff, { diffId: b }: FileDiff): boolean =>
  a.filepath === b.filepath && (a.toolCallId ?? "") === (b.toolCallId ?? "");

/** One decision on a reply's edits: the files to write, and the new records of their edits. */
export interface DecidedFiles extends Pick<MessageDiffState, "_actionStack"> {
  project: string;
  chatId: string;
  messageId: string;
  /** the chat isn't stored, and neither are its decisions */
  isEphemeral?: boolean;
  files: DecidedFile[];
}

export interface DecidedFile {
  /** absolute */
  filePath: string;
  /** missing if the file already follows the decision */
  write?: {
    /** the text on which the user decided; null if there was no file */
    before: string | null;
    /** null removes the file */
    content: string | null;
  };
  /** tools made the edits, so writing the file counts as a change by the chat, and not by the user */
  isOfTool: boolean;
  edits: FileDiff[];
  /** for each edit, the decisions that the window knew before */
  known: AcceptedMap[];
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
