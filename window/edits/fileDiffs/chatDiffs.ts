import { isLegacyToolCallId } from "../../chat";
import type { ChatDiffs, FileDiff, FileDiffId, MessageDiffState } from "./types";

export const isOfTool = ({ toolCallId }: Pick<FileDiffId, "toolCallId">): boolean =>
  Boolean(toolCallId) && !isLegacyToolCallId(toolCallId);

/** Whether a reply proposed several edits as text. Those have a bar that decides on all of them. */
export const areProposedTogether = (diffs: readonly FileDiff[] = []): boolean =>
  diffs.length > 1 && diffs.every(({ status, diffId }) => status === "done" && !isOfTool(diffId));

/** Whether it's the edit of this path, or of the one that the model named for the same file. */
export const hasPath = ({ diffId, askedFilepath }: FileDiff, filepath: string): boolean =>
  diffId.filepath === filepath || askedFilepath === filepath;

/** The edit that the file blocks of a reply share. */
export const findBlockDiff = (state: MessageDiffState | undefined, filepath: string): FileDiff | undefined =>
  state?.fileDiffs.find((diff) => hasPath(diff, filepath) && !isOfTool(diff.diffId));

/** The edit of one tool call; without a call, the one that has none either. */
export const findToolDiff = (state: MessageDiffState | undefined, diffId: FileDiffId): FileDiff | undefined =>
  state?.fileDiffs.find(
    ({ diffId: known }) =>
      known.filepath === diffId.filepath && (known.toolCallId ?? "") === (diffId.toolCallId ?? ""),
  );

export function obtainMessageState(diffs: ChatDiffs, messageId: string): MessageDiffState {
  const state = diffs.get(messageId) ?? { fileDiffs: [], _actionStack: [] };
  diffs.set(messageId, state);
  return state;
}

export function addDiff(state: MessageDiffState, diffId: FileDiffId, description = ""): FileDiff {
  const diff: FileDiff = {
    diffId,
    fileEditDescription: description,
    rawSearchReplaceText: "",
    status: "streaming",
  };
  state.fileDiffs.push(diff);
  return diff;
}

/**
 * Drops the edits that other messages proposed as text for this file, since a newer edit replaces them. Edits by
 * tools stay, to be read with their reasons. Answers the messages that lost one.
 */
export function removeStaleDiffs(
  diffs: ChatDiffs,
  { messageId, filepath }: Pick<FileDiffId, "messageId" | "filepath">,
): string[] {
  const messageIds: string[] = [];
  for (const [id, state] of diffs) {
    if (id === messageId) continue;
    const kept = state.fileDiffs.filter(({ diffId }) => diffId.filepath !== filepath || isOfTool(diffId));
    if (kept.length === state.fileDiffs.length) continue;
    messageIds.push(id);
    state.fileDiffs = kept;
    if (!kept.length) diffs.delete(id);
  }
  return messageIds;
}
