import type { DecidedFile } from "../../../contract";
import { isEphemeralChat } from "../../chat";
import { readFileContent } from "../../files";
import { LogCategory, logger } from "../../logger";
import { ALL_FILES, showSaveFailedToast } from "../../notices";
import { isOfTool } from "../fileDiffs/chatDiffs";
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
  /** the action that was carried out or undone */
  action: DiffAction;
  actionStack: ActionStackEntry[];
  currentStates: DecisionMaps;
  /** the edits whose file couldn't be written, and why */
  failed: ReadonlyMap<FileDiff, string>;
}

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, message, ...values);

const isMerged = ({ diffMergeResults }: FileDiff) => Boolean(diffMergeResults?.diffPartsList);

interface Saving {
  maps: DecisionMaps;
  isTakingBack: boolean;
  /** the undo stack to store together with the files */
  actionStack: ActionStackEntry[];
  projectPath: string;
}

/**
 * Computes the file's text with the new decisions on its edits. Several edits of one file are undone from newest to
 * oldest, and applied from oldest to newest.
 */
async function decideFile(
  filePath: string,
  edits: readonly FileDiff[],
  { maps, isTakingBack }: Saving,
): Promise<DecidedFile> {
  const inOrder = isTakingBack ? edits.toReversed() : edits;
  const before = await readFileContent(filePath);
  const rebuilt = rebuildFile(
    before,
    inOrder.map((diff) => ({ diff, decisions: decisionsOn(maps, diff) })),
  );
  if (!rebuilt) throw new Error("the file was changed since");
  const write = rebuilt.text === before ? undefined : { before, content: rebuilt.text };
  const decided = edits.map((diff) => ({
    ...diff,
    currState: decisionsOn(maps, diff),
    saveError: undefined,
  }));
  const known = edits.map(({ currState = {} }) => currState);
  return { filePath, write, isOfTool: isOfTool(inOrder[0].diffId), edits: decided, known };
}

/**
 * Writes the files of these edits with their new decisions. Returns the edits whose file couldn't be written, with the
 * error.
 */
async function saveFiles(edits: readonly FileDiff[], saving: Saving): Promise<Map<FileDiff, string>> {
  const { projectPath } = saving;
  const failed = new Map<FileDiff, string>();
  const byPath = new Map<string, FileDiff[]>();
  for (const diff of edits.filter(isMerged)) {
    const path = editedFilePath(projectPath, diff.diffId);
    byPath.set(path, [...(byPath.get(path) ?? []), diff]);
  }
  const errors = new Map<string, string>();
  const decide = ([path, ofFile]: [string, FileDiff[]]) =>
    decideFile(path, ofFile, saving).catch((error) => void errors.set(path, String(error)));
  const files = (await Promise.all([...byPath].map(decide))).filter((file) => file !== undefined);
  if (files.length) for (const [path, error] of await writeDecided(files, saving)) errors.set(path, error);

  for (const [path, error] of errors) {
    log("warn", "[FILE-SAVE] {} was left as it is: {}", path, error);
    for (const diff of byPath.get(path) ?? []) failed.set(diff, error);
  }
  const [first] = errors.values();
  if (errors.size > 1 && errors.size === byPath.size) showSaveFailedToast(ALL_FILES, first);
  else for (const [path, error] of errors) showSaveFailedToast(path, error);
  return failed;
}

/** Sends the files and the record of a decision in one request, since the window may close before the answer. */
async function writeDecided(
  files: DecidedFile[],
  { actionStack: _actionStack, projectPath: project }: Saving,
): Promise<[path: string, error: string][]> {
  const { chatId, messageId } = files[0].edits[0].diffId;
  const isEphemeral = isEphemeralChat(project, chatId);
  try {
    const decided = { project, chatId, messageId, isEphemeral, _actionStack, files };
    const errors = await snapshotHost().writeDecided(decided);
    return files.flatMap(({ filePath }, place) => {
      const error = errors[place];
      return error === null ? [] : [[filePath, error]];
    });
  } catch (error) {
    return files.map(({ filePath }) => [filePath, String(error)]);
  }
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
  return { action, actionStack: isUndoable ? withAction : _actionStack, currentStates, failed };
}

/** Undefined when there is nothing to undo. If a file couldn't be written, the action stays on the stack. */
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
  return {
    action: entry.actionToUndo,
    actionStack: failed.size ? _actionStack : _actionStack.slice(0, -1),
    currentStates,
    failed,
  };
}

/** Writes the user's decisions on a reply's edits into the files, and undoes them. */
export const DiffSaveManager = {
  applySaveAction,
  undoLastAction,
};
