import { isRecord } from "../../../contract";
import { fileDiffKey } from "../../chat";
import type { FileDiff } from "../fileDiffs/types";

/** Which rows of a message show their preview, by file-diff key; kept for the life of the window. */
export type ExpandedFiles = Record<string, boolean>;

const storageKey = (chatId: string, messageId: string) => `inlineDiffExpanded:${chatId}:${messageId}`;

export function readExpandedFiles(chatId: string, messageId: string): ExpandedFiles {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(storageKey(chatId, messageId)) ?? "{}");
    return isRecord(stored) ? (stored as ExpandedFiles) : {};
  } catch {
    return {};
  }
}

export function writeExpandedFiles(chatId: string, messageId: string, expanded: ExpandedFiles): void {
  try {
    sessionStorage.setItem(storageKey(chatId, messageId), JSON.stringify(expanded));
  } catch {
    // the rows start afresh next time
  }
}

/** An entry under the bare path holds for every row of that file without one of its own. */
export const expansionOf = (
  diffs: readonly FileDiff[],
  stored: ExpandedFiles,
  otherwise: boolean,
): ExpandedFiles =>
  Object.fromEntries(
    diffs.map(({ diffId: { filepath, toolCallId } }) => {
      const key = fileDiffKey(filepath, toolCallId);
      return [key, stored[key] ?? stored[filepath] ?? otherwise];
    }),
  );
