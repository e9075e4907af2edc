import type { FileDiffRecord } from "../../../contract";
import { isEphemeralChat, isLegacyToolCallId } from "../../chat";
import { fileSystemService, readFileContent } from "../../files";
import { LogCategory, logger } from "../../logger";
import { showSaveFailedToast } from "../../notices";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import type {
  ActionStackEntry,
  DecisionMaps,
  DiffAction,
  FileDiff,
  MessageDiffState,
} from "../fileDiffs/types";
import { snapshotHost } from "../review/snapshotHost";
import { collectDecisions, decide, decisionsOn, editsOf, setDecisions } from "./decisions";
import { rebuildFile } from "./rebuildFile";

export interface SavedAction {
  actionStack: ActionStackEntry[];
  currentStates: DecisionMaps;
  /** the edits whose file couldn't be written, and why */
  failed: ReadonlyMap<FileDiff, string>;
}

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, message, ...values);

const isMerged = ({ diffMergeResults }: FileDiff) => Boolean(diffMergeResults?.diffPartsList);

/** The decisions on one file's edits, as they are stored with its write. */
function recordOf(
  edits: readonly FileDiff[],
  { maps, actionStack, projectPath }: Saving,
): FileDiffRecord | undefined {
  const { chatId, messageId } = edits[0].diffId;
  if (isEphemeralChat(projectPath, chatId)) return undefined;
  const fileDiffs = edits.map((diff) => ({
    ...diff,
    currState: decisionsOn(maps, diff),
    saveError: undefined,
  }));
  return { project: projectPath, chatId, changes: { [messageId]: { fileDiffs, _actionStack: actionStack } } };
}

interface Saving {
  maps: DecisionMaps;
  isTakingBack: boolean;
  /** as it is while the files are being written */
  actionStack: ActionStackEntry[];
  projectPath: string;
}

/**
 * Writes the files of these edits with their new decisions and answers the edits whose file was left as it
 * is. Several edits of one file are taken back newest first, and made oldest first.
 */
async function saveFiles(edits: readonly FileDiff[], saving: Saving): Promise<Map<FileDiff, string>> {
  const { maps, isTakingBack, projectPath } = saving;
  const merged = edits.filter(isMerged);
  const pathOf = ({ diffId }: FileDiff) => editedFilePath(projectPath, diffId);
  const failed = new Map<FileDiff, string>();
  for (const path of new Set(merged.map(pathOf))) {
    const ofFile = merged.filter((diff) => pathOf(diff) === path);
    const inOrder = isTakingBack ? ofFile.toReversed() : ofFile;
    try {
      const onDisk = await readFileContent(path);
      const decided = inOrder.map((diff) => ({ diff, decisions: decisionsOn(maps, diff) }));
      const rebuilt = rebuildFile(onDisk, decided);
      if (!rebuilt) throw new Error("the file was changed since");
      if (rebuilt.text === onDisk) continue;
      const { chatId, toolCallId } = inOrder[0].diffId;
      // Goes with the write: the window may be closed before it has heard of it.
      const record = recordOf(ofFile, saving);
      const writeSelection = toolCallId && !isLegacyToolCallId(toolCallId) && snapshotHost()?.writeSelection;
      // What the user takes of a call's edit is the chat's change, and can be reviewed like the others.
      if (writeSelection) await writeSelection({ chatId, filePath: path, content: rebuilt.text, record });
      else await fileSystemService.writeFileContent(path, rebuilt.text, record);
    } catch (error) {
      log("warn", "[FILE-SAVE] {} was left as it is: {}", path, String(error));
      showSaveFailedToast(path, error);
      for (const diff of ofFile) failed.set(diff, String(error));
    }
  }
  return failed;
}

const isStepBack = ({ action }: DiffAction) => action.type === "undo" || action.type === "reject";

async function applySaveAction(
  action: DiffAction,
  { fileDiffs, _actionStack }: MessageDiffState,
  projectPath: string,
): Promise<SavedAction> {
  const returnState = collectDecisions(fileDiffs);
  const currentStates = { ...returnState };
  const edits = editsOf(action, fileDiffs);
  if (!edits.length && action.level !== "messageAction")
    log(
      "warn",
      "[FILE-SAVE] applySaveAction: Unable to save {} to disc. Block was not found.",
      action.action.filename,
    );
  for (const diff of edits)
    setDecisions(currentStates, diff, decide(action, diff, decisionsOn(returnState, diff)));

  const withAction = [..._actionStack, { returnState, actionToUndo: action }];
  const failed = await saveFiles(edits, {
    maps: currentStates,
    isTakingBack: isStepBack(action),
    actionStack: withAction,
    projectPath,
  });
  for (const diff of failed.keys()) setDecisions(currentStates, diff, decisionsOn(returnState, diff));
  const isUndoable = !failed.size || failed.size < edits.length;
  return { actionStack: isUndoable ? withAction : _actionStack, currentStates, failed };
}

/** Nothing when there is nothing to undo. An action whose files couldn't all be written stays on the stack. */
async function undoLastAction(
  { fileDiffs, _actionStack }: MessageDiffState,
  projectPath: string,
): Promise<SavedAction | undefined> {
  const entry = _actionStack.at(-1);
  if (!entry) {
    log("warn", "[FILE-SAVE] Undo Last Action - Undo stack is empty");
    return undefined;
  }
  const currentStates = structuredClone(entry.returnState);
  const edits = editsOf(entry.actionToUndo, fileDiffs);
  const failed = await saveFiles(edits, {
    maps: currentStates,
    isTakingBack: !isStepBack(entry.actionToUndo),
    actionStack: _actionStack,
    projectPath,
  });
  for (const diff of failed.keys()) setDecisions(currentStates, diff, { ...diff.currState });
  return { actionStack: failed.size ? _actionStack : _actionStack.slice(0, -1), currentStates, failed };
}

/** Turns decisions on a reply's edits into the text of its files, and back. */
export const DiffSaveManager = {
  applySaveAction,
  undoLastAction,
};
