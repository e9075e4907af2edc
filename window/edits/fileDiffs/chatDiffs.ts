import { isLegacyToolCallId } from "../../chat";
import type { ChatDiffs, FileDiff, FileDiffId, MessageDiffState } from "./types";

export const isOfTool = ({ toolCallId }: Pick<FileDiffId, "toolCallId">): boolean =>
  Boolean(toolCallId) && !isLegacyToolCallId(toolCallId);

/** Whether a reply proposed several edits as text. Such edits have a bar with buttons that decide on all of them. */
export const areProposedTogether = (diffs: readonly FileDiff[] = []): boolean =>
  diffs.length > 1 && diffs.every(({ status, diffId }) => status === "done" && !isOfTool(diffId));

/** Whether the edit is for this path. The model may have named the same file by another path (`askedFilepath`). */
export const hasPath = ({ diffId, askedFilepath }: FileDiff, filepath: string): boolean =>
  diffId.filepath === filepath || askedFilepath === filepath;

/** The edit that a reply's text proposes for this file. All file blocks of the reply for the same file share it. */
export const findBlockDiff = (state: MessageDiffState | undefined, filepath: string): FileDiff | undefined =>
  state?.fileDiffs.find((diff) => hasPath(diff, filepath) && !isOfTool(diff.diffId));

/** The edit of one tool call; without a call id, the edit that has none. */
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
 * Drops the edits that other messages proposed as text for this file, since a newer edit replaces them. Edits by tools
 * stay, so that the user can still read them with their reasons. Returns the messages that lost an edit.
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
