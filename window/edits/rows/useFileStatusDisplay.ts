/*
 * Derives what the rows of a reply's edits show, such as outcomes, line counts and expansion, and
 * carries out their accept and undo buttons. Edits are changed in place, so the store's `_version`
 * is what triggers a new computation. An action lays its expected outcome over the stored ones,
 * hands the work to the store, and drops the expectation when new outcomes arrive or the action
 * ends. An edit of an older message is first checked against the current file, and the diff view
 * opens instead if it no longer applies.
 */
import { useEffect, useMemo, useState } from "react";
import { chatStore, type FileEditOutcome, fileDiffKey } from "../../chat";
import type { LineChanges } from "../diffParts/countDiffLineChanges";
import { isOfTool } from "../fileDiffs/chatDiffs";
import { fileStateStore } from "../fileDiffs/fileStateStore";
import type { FileDiff, MessageDiffState } from "../fileDiffs/types";
import { type ExpandedFiles, expansionOf, useExpandedFiles } from "./expandedFiles";
import { outcomeOf } from "./fileEditOutcomes";
import { summaryOf } from "./summaryOf";

interface FileStatusInputs {
  chatId: string;
  messageId: string;
  messageDiffState: MessageDiffState | null | undefined;
  isLatestMessage: boolean;
  isGenerating: boolean;
}

export interface FileStatusDisplay {
  /** by `fileDiffKey` */
  diffSummaries: Record<string, LineChanges>;
  /** by path */
  fileActionStates: Record<string, FileEditOutcome>;
  /** by path: whether an action on the file is running */
  pendingFiles: Record<string, boolean>;
  isBulkOperationRunning: boolean;
  /** by `fileDiffKey` */
  expandedFiles: ExpandedFiles;
  setExpandedFiles(change: ExpandedFiles | ((expanded: ExpandedFiles) => ExpandedFiles)): void;
  allChangesAccepted: boolean;
  allChangesUnset: boolean;
  showBulkActions: boolean;
  showBulkActionsNoErrors: boolean;
  onAcceptFile(path: string): Promise<void>;
  onUnsetFile(path: string): Promise<void>;
  onAcceptAll(): Promise<void>;
  onUndoAll(): Promise<void>;
  isFileOperationPending(path: string): boolean;
}

/**
 * If several edits touch one file, the last of them in the list gives the path's outcome, since
 * later entries replace earlier ones.
 */
const outcomesOf = (diffs: readonly FileDiff[]): Record<string, FileEditOutcome> =>
  Object.fromEntries(diffs.map((diff) => [diff.diffId.filepath, outcomeOf(diff)]));

/** The state of the rows that show a reply's file edits, and the handlers of their buttons. */
export function useFileStatusDisplay(inputs: FileStatusInputs): FileStatusDisplay {
  const { chatId, messageId, messageDiffState, isLatestMessage, isGenerating } = inputs;
  // A reply without edits isn't drawn again when another reply's edits change.
  const version = fileStateStore(({ _version }) => (messageDiffState ? _version : 0));
  const diffs = messageDiffState?.fileDiffs ?? NO_DIFFS;

  // biome-ignore lint/correctness/useExhaustiveDependencies: edits change in place, which only `version` shows
  const outcomes = useMemo(() => outcomesOf(diffs), [diffs, version]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: edits change in place, which only `version` shows
  const diffSummaries = useMemo(() => summarize(diffs), [diffs, version]);

  // An action's expected outcome is shown until the store has the real one.
  const [expected, setExpected] = useState<Record<string, FileEditOutcome>>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: new outcomes replace the expected ones
  useEffect(() => setExpected((before) => (Object.keys(before).length > 0 ? {} : before)), [outcomes]);

  // A finished path stays in the record as false, so a missing entry and false both mean that
  // nothing is running.
  const [pendingFiles, setPendingFiles] = useState<Record<string, boolean>>({});
  const [isBulkOperationRunning, setBulkOperationRunning] = useState(false);
  const { chosen, startExpanded, ...expansion } = useExpandedFiles(chatId, messageId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: edits change in place, which only `version` shows
  const expandedFiles = useMemo(
    () => expansionOf(diffs, chosen, startExpanded),
    [diffs, version, chosen, startExpanded],
  );

  const act = async (path: string, type: "accept" | "undo") => {
    setPendingFiles((pending) => ({ ...pending, [path]: true }));
    try {
      const diff = diffs.find(({ diffId }) => diffId.filepath === path);
      // This comes before the expected outcome is set, so an edit that is turned down never shows
      // as accepted. The latest message skips the check.
      if (!isLatestMessage && diff && !(await stillApplies(diff, type))) {
        const state = { viewMode: "diff", openedFileDiff: path, openedMessageInDiffUI: messageId } as const;
        chatStore.getState().updateChatState(state, chatId);
        return;
      }
      setExpected((states) => ({ ...states, [path]: outcomeAfter(type) }));
      const file = { chatId, messageId, filepath: path };
      await fileStateStore.getState().applyFileAction({ type, filename: path }, file);
    } finally {
      setPendingFiles((pending) => ({ ...pending, [path]: false }));
      // A failed action may bring no new outcomes, and the effect above would then not run.
      // Clearing here makes the row show its stored outcome again. The early return passes through
      // here too, and an error still reaches the caller.
      setExpected({});
    }
  };

  // Hands the reply to the store as one message action instead of one action per file. There is no
  // fit check, as the bulk buttons are meant for the latest message, which `showBulkActions`
  // requires.
  const actOnAll = async (type: "accept" | "undo") => {
    setBulkOperationRunning(true);
    setExpected(Object.fromEntries(diffs.map(({ diffId }) => [diffId.filepath, outcomeAfter(type)])));
    try {
      await fileStateStore.getState().applyMessageAction({ type }, chatId, messageId);
    } finally {
      setBulkOperationRunning(false);
      setExpected({});
    }
  };

  // Expected outcomes are spread last, so they win: a stored `no_user_changes` under an expected
  // `has_user_changes` shows as accepted.
  const fileActionStates = useMemo(() => ({ ...outcomes, ...expected }), [outcomes, expected]);
  const done = diffs.filter(({ status }) => status === "done");
  // `every` is true for an empty list, so without the length check a reply with no finished edit
  // would count as both accepted and unset. With mixed outcomes both answers are false.
  const areAllDone = (outcome: FileEditOutcome) =>
    done.length > 0 && done.every(({ diffId }) => fileActionStates[diffId.filepath] === outcome);
  const showBulkActions =
    isLatestMessage &&
    !isGenerating &&
    diffs.length > 0 &&
    diffs.every((diff) => SETTLED.includes(diff.status) && !isOfTool(diff.diffId));

  return {
    ...expansion,
    expandedFiles,
    diffSummaries,
    fileActionStates,
    pendingFiles,
    isBulkOperationRunning,
    allChangesAccepted: areAllDone("has_user_changes"),
    allChangesUnset: areAllDone("no_user_changes"),
    showBulkActions,
    showBulkActionsNoErrors: showBulkActions && done.length === diffs.length,
    onAcceptFile: (path) => act(path, "accept"),
    onUnsetFile: (path) => act(path, "undo"),
    onAcceptAll: () => actOnAll("accept"),
    onUndoAll: () => actOnAll("undo"),
    isFileOperationPending: (path) => isBulkOperationRunning || Boolean(pendingFiles[path]),
  };
}

/**
 * One shared list keeps the same reference between renders, so the memos don't run again for a
 * reply without edits.
 */
const NO_DIFFS: FileDiff[] = [];
/**
 * Statuses that allow the bulk actions. `showBulkActionsNoErrors` is stricter and wants every edit
 * to be "done".
 */
const SETTLED = ["done", "error", "save-conflict"];

const outcomeAfter = (type: "accept" | "undo"): FileEditOutcome =>
  type === "accept" ? "has_user_changes" : "no_user_changes";

const summarize = (diffs: readonly FileDiff[]): Record<string, LineChanges> =>
  Object.fromEntries(
    diffs.flatMap((diff) => {
      // An edit that isn't done, or whose lines couldn't be counted, gets no entry, so looking up
      // its key gives undefined.
      const summary = summaryOf(diff);
      return summary ? [[fileDiffKey(diff.diffId.filepath, diff.diffId.toolCallId), summary]] : [];
    }),
  );

/** Whether an edit of an older message can still be accepted or undone in the current file. */
async function stillApplies(diff: FileDiff, action: "accept" | "undo"): Promise<boolean> {
  const { chatId } = diff.diffId;
  const chatDiffs = fileStateStore.getState().getDiffStatesByChat(chatId);
  const projectPath = chatStore.getState().getSessionProject(chatId);
  // Without the chat's diffs or a project there is nothing to check against, so the action goes
  // ahead.
  if (!chatDiffs || !projectPath) return true;
  // Loaded on demand, since only actions on older messages get here.
  const { fitsFile } = await import("./fitsFile");
  return fitsFile(diff, action, chatDiffs, projectPath);
}
