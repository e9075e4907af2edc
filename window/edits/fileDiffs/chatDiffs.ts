import { isLegacyToolCallId } from "../../chat";
import type { ChatDiffs, FileDiff, FileDiffId, MessageDiffState } from "./types";

export const isOfTool = ({ toolCallId }: Pick<FileDiffId, "toolCallId">): boolean =>
  Boolean(toolCallId) && !isLegacyToolCallId(toolCallId);

/** Several edits that a reply proposed as text are decided on together, by a bar of their own. */
export const areProposedTogether = (diffs: readonly FileDiff[] = []): boolean =>
  diffs.length > 1 && diffs.every(({ status, diffId }) => status === "done" && !isOfTool(diffId));

/** By the path, or by the one that the model gave for it. */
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
 * Drops what other messages proposed for a file as text: that is gone. A call's edit stays, to be read with its reason.
 * Tells whose.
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
