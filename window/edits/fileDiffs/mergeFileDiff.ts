/*
 * Turns a SEARCH/REPLACE block of a reply into a diff against the file's present text and keeps
 * the outcome in the edit's record. A call marks the record as merging, reads the target file,
 * applies the block together with the earlier ones for that file, and settles the record as done
 * or as an error. Reading and merging are asynchronous, so the record is looked up again after
 * them instead of being held in a variable.
 */
import { diffTexts } from "../../../contract/diffTexts";
import { LogCategory, logger } from "../../logger";
import type { SearchReplaceError } from "../searchReplace/types";
import { addDiff, findBlockDiff, obtainMessageState } from "./chatDiffs";
import type { DiffMemory } from "./diffMemory";
import { mergeBlocks } from "./mergeBlocks";
import { readMergeTarget } from "./readMergeTarget";
import type { FileDiff, FileStateStore } from "./types";

type MergeFileDiff = FileStateStore["mergeFileDiff"];

export const createMergeFileDiff =
  (memory: DiffMemory): MergeFileDiff =>
  async (diffId, { textToMerge, fileEditDescription, changeExplanation }, context) => {
    const { chatId, messageId } = diffId;
    // This is a function and not a value, because the message's state can be replaced during an
    // await, for instance when a load finishes.
    const messageState = () => obtainMessageState(memory.obtain(chatId), messageId);
    const known = findBlockDiff(messageState(), diffId.filepath);
    const block = { id: diffId.toolCallId ?? "", text: textToMerge };
    // When a reply ends, all its blocks are merged again. Blocks that are already merged are skipped, since the user
    // may have decided on them.
    if (known?.status === "done" && block.id && known.blocks?.[block.id] === block.text) return;

    const diff = known ?? addDiff(messageState(), diffId, fileEditDescription);
    diff.rawSearchReplaceText = textToMerge;
    diff.status = "merging";
    memory.changed(chatId, messageId, [diff]);

    // Writes an outcome to the record that is current by then, and saves it. `currState` is
    // emptied, so that nothing kept there for the former diff carries over to the new one. If the
    // record has gone, the outcome is dropped with a warning.
    const settle = async (filepath: string, outcome: Partial<FileDiff>) => {
      const current = findBlockDiff(messageState(), filepath);
      if (!current) {
        logger.warn(
          LogCategory.RENDERER,
          "[FileDiff] mergeFileDiff: missing newMessageDiffs/newDiffIdx for {}",
          filepath,
        );
        return;
      }
      // Has to be read before `Object.assign`, which replaces `diffMergeResults` and with it the
      // former explanation.
      const explanation = changeExplanation ?? current.diffMergeResults?.changeExplanation;
      Object.assign(current, outcome, { currState: {} });
      current.diffMergeResults = { ...outcome.diffMergeResults, changeExplanation: explanation };
      memory.changed(chatId, messageId, [current]);
      await memory.save(chatId);
    };
    const fail = (filepath: string, searchReplaceErrors: SearchReplaceError[], isNewFile?: boolean) =>
      settle(filepath, { status: "error", isNewFile, diffMergeResults: { searchReplaceErrors } });

    const target = await readMergeTarget({
      diffId,
      projectPath: memory.projectOf(chatId, context.projectPath),
      block: textToMerge,
      selectedPaths: context.selectedPaths ?? [],
    });
    if ("error" in target) return fail(diffId.filepath, [target.error]);

    const { filepath, fileText } = target;
    // Has to happen before `earlier` is read, so that blocks already merged under the meant path
    // are included.
    if (filepath !== diffId.filepath) takeMeantPath(diffId.filepath, filepath);
    const earlier = findBlockDiff(messageState(), filepath)?.blocks ?? {};
    // If blocks a and b are merged and c arrives, all three are applied in turn to the file's
    // text. If that fails, c is applied alone and `merged.blocks` holds only c. A block whose id
    // is already known replaces its older text.
    const merged = await mergeBlocks(filepath, fileText ?? "", earlier, block);
    const isNewFile = fileText === null;
    if ("errors" in merged) return fail(filepath, merged.errors, isNewFile);

    memory.dropStale({ chatId, messageId, filepath });
    // The raw text is rebuilt from the blocks that were really applied, so it matches the diff.
    // `revalidateHistoricalEdit` and its undo counterpart work from this text later. A file that
    // doesn't exist yet is compared with an empty text, so its whole content counts as added.
    await settle(filepath, {
      status: "done",
      isNewFile,
      blocks: merged.blocks,
      isGuess: merged.isGuess,
      rawSearchReplaceText: Object.values(merged.blocks).join("\n\n"),
      diffMergeResults: { diffPartsList: diffTexts(fileText ?? "", merged.result) },
    });

    /** Blocks that name the same file by different paths share one record. */
    function takeMeantPath(asked: string, meant: string): void {
      const state = messageState();
      const asAsked = findBlockDiff(state, asked);
      const other = findBlockDiff(state, meant);
      // If both paths have a record, the one under the meant path survives and the other is
      // removed. If only one record exists, it is renamed below.
      if (asAsked && other && asAsked !== other)
        state.fileDiffs = state.fileDiffs.filter((record) => record !== asAsked);
      const record = other ?? asAsked;
      if (!record) return;
      record.diffId = { chatId, messageId, filepath: meant };
      record.askedFilepath = asked;
      // Marks the record as changed, or a load would replace it with the stored one, which has the wrong path.
      memory.changed(chatId, messageId);
    }
  };
