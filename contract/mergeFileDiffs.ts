import type { AcceptedMap, FileDiff, MessageDiffState } from "./fileDiffs";

/**
 * What changed of a chat's edits, by message id: a message's new and changed ones, or all that it has, or
 * null when none is left. Messages that aren't named stay as they are.
 */
export type FileDiffChanges = Record<string, (MessageDiffState & { isWhole?: boolean }) | null>;

export const isSameEdit = ({ diffId: a }: FileDiff, { diffId: b }: FileDiff): boolean =>
  a.filepath === b.filepath && (a.toolCallId ?? "") === (b.toolCallId ?? "");

/** One decision on the edits of a reply: the files that it changes, and what their edits' records become. */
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
  /** nothing when the file is as decided already */
  write?: {
    /** what the decision was made on; null where there was no file */
    before: string | null;
    /** null removes the file */
    content: string | null;
  };
  /** tools made the edits: what is kept of them is a change of the chat */
  isOfTool: boolean;
  edits: FileDiff[];
  /** for each edit, the decisions that the window knew of */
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
