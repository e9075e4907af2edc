/*
 * Records the edits of tool calls and fills in their descriptions later. `setToolCallDiff` adds
 * the record at once and leaves the comparison of the texts to a later task, which sets the diff
 * and the final status. `updateToolCallDiff` can then replace the placeholder description, as long
 * as the user hasn't acted on the edit. Both look the record up by its diff id and report their
 * changes through the shared `memory`.
 */
import { LogCategory, logger } from "../../logger";
import { partsOfChange } from "../diffParts/omittedLines";
import { addDiff, findToolDiff, obtainMessageState } from "./chatDiffs";
import type { DiffMemory } from "./diffMemory";
import {
  EDIT_DESCRIPTION_PLACEHOLDER,
  type FileDiff,
  type FileDiffId,
  type FileStateStore,
  type MessageDiffState,
} from "./types";

type ToolCallDiffs = Pick<FileStateStore, "setToolCallDiff" | "updateToolCallDiff">;

const log = (level: "info" | "warn" | "error", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[FileDiff] ${message}`, ...values);

export function createToolCallDiffs(memory: DiffMemory, get: () => FileStateStore): ToolCallDiffs {
  const find = (diffId: FileDiffId) =>
    findToolDiff(get().getDiffStateByMessage(diffId.chatId, diffId.messageId), diffId);

  return {
    setToolCallDiff: async (diffId, input) => {
      const { chatId, messageId } = diffId;
      // If the caller doesn't say whether the file is new, a falsy `changed.before` means that it
      // is. An explicit `false` is kept, since the default only stands in for `undefined`.
      const { changed, fileEditDescription = "", isNewFile = !changed.before } = input;
      // A repeated call for the same edit reuses its record. Nothing is awaited in this method, so
      // the record exists as soon as the call returns, but the promise resolves before the diff is
      // computed.
      const recorded =
        find(diffId) ??
        addDiff(obtainMessageState(memory.obtain(chatId), messageId), diffId, fileEditDescription);
      memory.dropStale(diffId);
      memory.changed(chatId, messageId, [recorded]);

      // The texts are compared later, so that the stream's next events don't have to wait.
      setTimeout(() => {
        // Looked up again when the timer fires, since the record may have been removed or replaced
        // in the meantime.
        const diff = find(diffId);
        if (!diff) return;
        try {
          const diffPartsList = partsOfChange(changed);
          // An edit that has failed or ended early by now keeps that status instead of turning to
          // done.
          if (diff.status === "early-exit" || diff.status === "error") return;
          // `updateToolCallDiff` may have set an explanation before the timer fired. It is carried
          // over here, because `diffMergeResults` is replaced as a whole below.
          const changeExplanation = input.changeExplanation ?? diff.diffMergeResults?.changeExplanation;
          Object.assign(diff, {
            fileEditDescription: fileEditDescription || diff.fileEditDescription,
            isNewFile,
            diffMergeResults: { diffPartsList, changeExplanation },
            status: "done",
            currState: {},
          } satisfies Partial<FileDiff>);
          memory.changed(chatId, messageId, [diff]);
          void memory.save(chatId);
        } catch (error) {
          log("error", "diffLines computation failed for {}: {}", diffId.filepath, String(error));
          diff.status = "error";
          memory.changed(chatId, messageId, [diff]);
        }
      });
    },

    updateToolCallDiff: async (diffId, update) => {
      const { chatId, messageId, filepath } = diffId;
      const diffs = get().getDiffStatesByChat(chatId);
      const state = diffs?.get(messageId);
      const diff = findToolDiff(state, diffId);
      // The checks go from chat to message to edit, so the warning names the first level that is
      // missing.
      if (!diffs) return log("warn", "updateToolCallDiff: no diffs for chat={}", chatId);
      if (!state) return log("warn", "updateToolCallDiff: no message state for messageId={}", messageId);
      if (!diff) return log("warn", "updateToolCallDiff: no matching diff for filepath={}", filepath);

      const { fileEditDescription, changeExplanation } = update;
      if (!fileEditDescription && !changeExplanation) return;
      const reason = reasonToSkip(diff, state);
      if (reason) return log("info", "updateToolCallDiff: skipping lazy update ({})", reason);
      if (fileEditDescription) diff.fileEditDescription = fileEditDescription;
      // Spreading the old results keeps the diff parts. It also works before the comparison has
      // run, since spreading `undefined` adds nothing.
      if (changeExplanation) diff.diffMergeResults = { ...diff.diffMergeResults, changeExplanation };
      memory.changed(chatId, messageId, [diff]);
      await memory.save(chatId);
    },
  };
}

/** Why a new description is ignored: the edit already has one, or the user has decided on the edit. */
function reasonToSkip(diff: FileDiff, { _actionStack }: MessageDiffState): string | undefined {
  // An update that brings only an explanation has to pass this test too, so it must come before
  // the description or together with it.
  if (diff.fileEditDescription !== EDIT_DESCRIPTION_PLACEHOLDER) return "placeholder already replaced";
  // A decision on the whole message covers each of its edits, while other actions count only for
  // the file they name. An action on `a.ts` doesn't stop a new description for `b.ts`.
  for (const { actionToUndo } of _actionStack) {
    if (actionToUndo.level === "messageAction") return "message already actioned";
    if (actionToUndo.action.filename === diff.diffId.filepath) return "file already actioned";
  }
  return undefined;
}
