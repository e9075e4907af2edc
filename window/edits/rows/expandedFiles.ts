import { useState } from "react";
import { isRecord } from "../../../contract";
import { fileDiffKey } from "../../chat";
import { useGlobalStore } from "../../core";
import type { FileDiff, FileDiffId } from "../fileDiffs/types";

/** Which rows of a message show their preview, by `fileDiffKey`. */
export type ExpandedFiles = Record<string, boolean>;

const storageKey = (chatId: string, messageId: string) => `inlineDiffExpanded:${chatId}:${messageId}`;

function readExpandedFiles(chatId: string, messageId: string): ExpandedFiles {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(storageKey(chatId, messageId)) ?? "{}");
    return isRecord(stored) ? (stored as ExpandedFiles) : {};
  } catch {
    return {};
  }
}

function writeExpandedFiles(chatId: string, messageId: string, expanded: ExpandedFiles): void {
  try {
    sessionStorage.setItem(storageKey(chatId, messageId), JSON.stringify(expanded));
  } catch {
    // Without storage, the settings decide again when the reply is next shown.
  }
}

/**
 * Which rows the user has opened or closed; the choices are kept until the window closes. The settings decide on all
 * other rows.
 */
export function useExpandedFiles(chatId: string, messageId: string) {
  const startExpanded = !useGlobalStore(({ autoCollapseOnFinalOutput }) => autoCollapseOnFinalOutput);
  const [chosen, setChosen] = useState(() => readExpandedFiles(chatId, messageId));
  const setExpandedFiles = (change: ExpandedFiles | ((expanded: ExpandedFiles) => ExpandedFiles)) => {
    // The stored choices are read again, since another row of the reply may have changed them meanwhile.
    const next = typeof change === "function" ? change(readExpandedFiles(chatId, messageId)) : change;
    setChosen(next);
    writeExpandedFiles(chatId, messageId, next);
  };
  return { chosen, startExpanded, setExpandedFiles };
}

/** An entry with only the path applies to all rows of that file that have no entry of their own. */
export const isExpandedRow = (
  { filepath, toolCallId }: Pick<FileDiffId, "filepath" | "toolCallId">,
  chosen: ExpandedFiles,
  otherwise: boolean,
): boolean => chosen[fileDiffKey(filepath, toolCallId)] ?? chosen[filepath] ?? otherwise;

export const expansionOf = (
  diffs: readonly FileDiff[],
  chosen: ExpandedFiles,
  otherwise: boolean,
): ExpandedFiles =>
  Object.fromEntries(
    diffs.map(({ diffId }) => [
      fileDiffKey(diffId.filepath, diffId.toolCallId),
      isExpandedRow(diffId, chosen, otherwise),
    ]),
  );
