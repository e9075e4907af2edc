/*
 * Turns the accept and undo decisions on a view's file blocks into texts and writes them to disk.
 * An action first goes through `remember`, which puts the present decisions on the undo stack and
 * hands out a copy; `decide` works out the new decisions, and `write` saves the files, the chat's
 * record and the host's state in that order. A text is rebuilt from the block's original and
 * result, not from the disk, so undoing needs only the earlier decisions. The host owns blocks and
 * decisions, the manager only the undo stack.
 */
import { fileSystemService, readFileContent, useFileBrowserStore } from "../../files";
import { LogCategory, logger } from "../../logger";
import { type AcceptedMap, type DiffPart, decideAll, mergeDiffParts } from "../diffParts/diffParts";
import { diffTexts, haveDifferentLines } from "../diffParts/diffTexts";
import { isFileBlockName, type ReviewFileBlock, type SaveManager } from "../editView/types";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import {
  BulkActionType,
  FileActionType,
  LineActionType,
  type SaveAction,
  SaveActionKind,
} from "./saveActions";

type SavedBlock = Pick<ReviewFileBlock, "filename" | "originalContent" | "result">;
/**
 * By filename, then by the index of the change. A missing index means undecided, which differs
 * from a stored false.
 */
type DecisionMaps = Record<string, AcceptedMap>;

interface SaveState {
  blocks: Record<string, SavedBlock>;
  saveFileStates: DecisionMaps;
  initialDiffState: DecisionMaps;
  canUndo?: boolean;
}

/** The view that owns the blocks. */
export interface FileSaveHost {
  getState(): SaveState;
  setState(change: Partial<SaveState>): void;
  props: { chatId?: string; context: { currentPath?: string } };
  /** full paths of the files that the reply makes */
  getNewFiles(): readonly string[] | null;
}

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[FILE-SAVE] ${message}`, ...values);

/** Several removed parts in a row are one change, together with the added parts that follow them. */
function joinRuns(parts: readonly DiffPart[]): DiffPart[] {
  const joined: DiffPart[] = [];
  // Removed a, removed b and added c become removed ab and added c, so that one index covers the
  // whole replacement. A joined part is a new object, which leaves the given parts as they were.
  for (const part of parts) {
    const last = joined.at(-1);
    const isSameRun = last && ((part.removed && last.removed) || (part.added && last.added));
    if (isSameRun) joined[joined.length - 1] = { ...last, value: last.value + part.value };
    else joined.push(part);
  }
  return joined;
}

/** The text that the decisions leave of a file. */
const mergeDiffPartsByDecisions = (
  parts: readonly DiffPart[],
  decisions: AcceptedMap,
  defaultDecision = false,
): string => mergeDiffParts(joinRuns(parts), decisions, defaultDecision);

/**
 * A block without an original counts as an empty file, so its whole result is an addition.
 */
const partsOf = ({ originalContent = "", result = "" }: SavedBlock) => diffTexts(originalContent, result);

/** Saves the decisions of a view that holds its files' texts itself: it writes them straight to the disk. */
export class FileSaveManager implements SaveManager {
  private readonly actions: { returnState: DecisionMaps; actionToUndo: SaveAction }[] = [];

  constructor(protected readonly _host: FileSaveHost) {}

  async applySaveAction(action: SaveAction): Promise<void> {
    const blocks = this.blocksOf(action);
    // A `CODE_ACTION` addresses all blocks and names no single file, so finding none is worth a
    // warning only at the other levels.
    if (!blocks.length && action.level !== SaveActionKind.CODE_ACTION)
      log("warn", "applySaveAction: Unable to save {}", action.action.filename);
    const maps = this.remember(action);
    for (const block of blocks) maps[block.filename] = decide(action, block, maps[block.filename] ?? {});
    await this.write(blocks, maps);
  }

  applyAcceptIndices(filename: string, indices: readonly number[]): Promise<void> {
    return this.decideIndices(filename, indices, LineActionType.ACCEPT_LINE);
  }
  applyUndoIndices(filename: string, indices: readonly number[]): Promise<void> {
    return this.decideIndices(filename, indices, LineActionType.UNDO_LINE);
  }
  /**
   * Decides several changes of one file as a single undo step. Only the first action is
   * remembered, with the decisions from before all of them, so one undo takes back the lot. An
   * empty list returns before that and leaves no step behind.
   */
  private async decideIndices(
    filename: string,
    indices: readonly number[],
    type: typeof LineActionType.ACCEPT_LINE | typeof LineActionType.UNDO_LINE,
  ): Promise<void> {
    const level = SaveActionKind.LINE_ACTION;
    const actions = indices.map(
      (index): SaveAction => ({
        level,
        action: { type, filename, diffInteractiveIndex: index },
      }),
    );
    if (!actions.length) return;
    const maps = this.remember(actions[0]);
    const blocks = this.blocksOf(actions[0]);
    // Each decision builds on the map that the previous one left: accepting 0 and 2 on { 1: false
    // } gives { 0: true, 1: false, 2: true }.
    for (const block of blocks)
      for (const action of actions) maps[filename] = decide(action, block, maps[filename] ?? {});
    await this.write(blocks, maps);
  }

  /** Answers the action that was undone. */
  async undoLastAction(): Promise<SaveAction | undefined> {
    // The entry is taken off before writing, since `write` tells the host through `canUndo`
    // whether further steps remain.
    const entry = this.actions.pop();
    if (!entry) {
      log("warn", "Undo Last Action - Undo stack is empty");
      return undefined;
    }
    await this.write(this.blocksOf(entry.actionToUndo), entry.returnState);
    return entry.actionToUndo;
  }

  /**
   * Null means that the block has no result yet, so there is nothing to write or compare. Without
   * `maps` the host's present decisions count. Undecided changes fall back to false, so an empty
   * map accepts none.
   */
  computeExpectedFileSaveContents(block: SavedBlock, maps?: DecisionMaps): string | null {
    if (block.result === undefined) return null;
    const decisions = (maps ?? this._host.getState().saveFileStates)[block.filename] ?? {};
    return mergeDiffPartsByDecisions(partsOf(block), decisions);
  }

  /** Whether the file differs from that by more than outer white space. */
  async isFileModified(block: SavedBlock, maps?: DecisionMaps): Promise<boolean> {
    const expected = this.computeExpectedFileSaveContents(block, maps);
    if (expected === null) return false;
    // A failed read falls back to the expected text and so counts as unmodified, whereas a file
    // that reads as null is compared as empty.
    const onDisk = await readFileContent(this.pathOf(block)).catch(() => expected);
    return haveDifferentLines(expected, onDisk ?? "");
  }

  clearSaveStates({ filename }: { filename: string }): void {
    const { initialDiffState, saveFileStates } = this._host.getState();
    // The whole stack goes, not just this file's steps: each entry holds the decisions on all
    // files, so undoing any of them could bring back the ones cleared here. The files on disk
    // aren't touched.
    this.clearUndoStack();
    this._host.setState({
      initialDiffState: { ...initialDiffState, [filename]: {} },
      saveFileStates: { ...saveFileStates, [filename]: {} },
      canUndo: false,
    });
  }
  canUndo(): boolean {
    return this.actions.length > 0;
  }
  clearUndoStack(): void {
    this.actions.length = 0;
  }

  private pathOf = ({ filename }: SavedBlock) =>
    editedFilePath(this._host.props.context.currentPath, { filepath: filename });

  private blocksOf({ level, action }: SaveAction): SavedBlock[] {
    // Blocks whose name isn't that of a file are left out, even when the action addresses all
    // blocks.
    const blocks = Object.values(this._host.getState().blocks).filter(({ filename }) =>
      isFileBlockName(filename),
    );
    return level === SaveActionKind.CODE_ACTION
      ? blocks
      : blocks.filter(({ filename }) => filename === action.filename);
  }

  /** Answers the present decisions, to change them. */
  private remember(actionToUndo: SaveAction): DecisionMaps {
    const { saveFileStates } = this._host.getState();
    this.actions.push({ returnState: structuredClone(saveFileStates), actionToUndo });
    // A second copy, apart from the one on the stack: callers change this one, and the stacked one
    // must keep the state to return to.
    return structuredClone(saveFileStates);
  }

  private async write(blocks: readonly SavedBlock[], maps: DecisionMaps): Promise<void> {
    // Files are written one after another, before the decisions are recorded. Without a chat or a
    // project the record is skipped, but the host still gets its own copies of the maps.
    for (const block of blocks) await this.writeBlock(block, maps);
    const { chatId, context } = this._host.props;
    if (chatId && context.currentPath)
      await fileSystemService.saveChatSaveState(context.currentPath, chatId, maps);
    this._host.setState({
      initialDiffState: structuredClone(maps),
      saveFileStates: structuredClone(maps),
      canUndo: this.canUndo(),
    });
  }

  private async writeBlock(block: SavedBlock, maps: DecisionMaps): Promise<void> {
    const text = this.computeExpectedFileSaveContents(block, maps);
    if (text === null) return;
    const path = this.pathOf(block);
    // If the decisions leave only white space of a file that the reply makes, null is written
    // instead of a text and the path leaves the tree. Any other file keeps its place and gets the
    // blank text.
    const isGone = !text.trim() && Boolean(this._host.getNewFiles()?.includes(path));
    const { addFileToTree, removeFileFromTree } = useFileBrowserStore.getState();
    try {
      await fileSystemService.writeFileContent(path, isGone ? null : text);
      if (isGone) removeFileFromTree(path);
      else addFileToTree(this._host.props.context.currentPath ?? "", path, false);
    } catch (error) {
      // The error is logged and not thrown, so one failing file doesn't keep the blocks after it
      // from being written.
      log("info", "ERROR writing to {}: {}", path, String(error));
    }
  }
}

/**
 * Works out a file's new decisions without changing `before`, so the caller has to store the
 * returned map.
 */
function decide({ action }: SaveAction, block: SavedBlock, before: AcceptedMap): AcceptedMap {
  const all = () => decideAll(partsOf(block), true);
  switch (action.type) {
    case BulkActionType.ACCEPT_ALL:
    case FileActionType.ACCEPT_FILE:
      return all();
    case FileActionType.ACCEPT_FILE_REMAINING:
      // Earlier decisions are spread last and win, so only undecided changes become accepted: of
      // three changes with { 1: false }, the result is { 0: true, 1: false, 2: true }.
      return { ...all(), ...before };
    case BulkActionType.UNDO_ALL:
    case FileActionType.UNDO_FILE:
      return {};
    default: {
      // Taking out the old entry is all that `UNDO_LINE` needs: { 0: true } becomes {}, and the
      // change is undecided again. The other line actions put the index back, with true for
      // `ACCEPT_LINE` and false otherwise.
      const { [action.diffInteractiveIndex]: _, ...others } = before;
      const isAccepted = action.type === LineActionType.ACCEPT_LINE;
      return action.type === LineActionType.UNDO_LINE
        ? others
        : { ...others, [action.diffInteractiveIndex]: isAccepted };
    }
  }
}
