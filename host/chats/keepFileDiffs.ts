import { join } from "node:path";
import type { FileDiffRecord, MessageDiffState } from "../../contract";
import { mergeFileDiffs } from "../../contract/mergeFileDiffs";
import { type Fields, hasShape } from "../storage/shapes";
import type { OpenChats } from "./openChats";

export const FILE_DIFFS: Fields = { "*": { "fileDiffs?": [{ diffId: { "filepath?": "string" } }] } };

/** Puts what changed of a chat's edits into their record. */
export const keepFileDiffs = async (
  chats: Pick<OpenChats, "folder" | "sideRecords">,
  { project, chatId, changes }: FileDiffRecord,
): Promise<true> =>
  chats.sideRecords.change(join(chats.folder(project, chatId).path, "records", "file-diffs.json"), (stored) =>
    mergeFileDiffs((hasShape(stored, FILE_DIFFS) ? stored : {}) as Record<string, MessageDiffState>, changes),
  );

/**
 * Writes a file together with the decisions that made its text, so that a window which closes meanwhile loses
 * neither. The window stores its decisions once more afterwards, which makes good for a record that failed here.
 */
export async function writeWithRecord(
  chats: Pick<OpenChats, "folder" | "sideRecords">,
  record: FileDiffRecord | undefined,
  write: () => Promise<void>,
): Promise<void> {
  await write();
  if (record) await keepFileDiffs(chats, record).catch(() => {});
}
