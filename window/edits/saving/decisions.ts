/*
 * Works out which changes of an edit count as accepted, rejected or undecided after a user's
 * action. In a decision map, true means accepted, false rejected, and a missing index undecided.
 * For one action, editsOf picks the edits, decisionsOn reads their present map, decide computes
 * the next one, and setDecisions stores it. Only setDecisions writes into the maps it is given;
 * decide leaves its input untouched.
 */
import { type AcceptedMap, countChanges, decideAll } from "../../../contract/diffParts";
import { fileDiffKey } from "../../chat";
import { isOfTool } from "../fileDiffs/chatDiffs";
import type {
  ChunkAction,
  DecisionMaps,
  DiffAction,
  FileAction,
  FileDiff,
  FileDiffId,
} from "../fileDiffs/types";

/** Each edit by a tool has its own decisions, even if several are in the same file. */
const decisionKey = (diffId: FileDiffId): string =>
  isOfTool(diffId) ? fileDiffKey(diffId.filepath, diffId.toolCallId) : diffId.filepath;

/** Older entries of the undo stack have only paths as keys. */
export const decisionsOn = (maps: DecisionMaps, { diffId }: FileDiff): AcceptedMap =>
  maps[decisionKey(diffId)] ?? maps[diffId.filepath] ?? {};

/**
 * Writes under the edit's own key only, so a path entry stays for other edits of that file that
 * still fall back to it.
 */
export const setDecisions = (maps: DecisionMaps, { diffId }: FileDiff, decisions: AcceptedMap): void => {
  maps[decisionKey(diffId)] = decisions;
};

export function collectDecisions(diffs: readonly FileDiff[]): DecisionMaps {
  const maps: DecisionMaps = {};
  // The copy keeps the maps apart from the edit's own state. Without a state, the spread gives an
  // empty map, so everything is undecided.
  for (const diff of diffs) setDecisions(maps, diff, { ...diff.currState });
  return maps;
}

/** The edits that an action applies to. A single change belongs to only one edit. */
export function editsOf(action: DiffAction, diffs: readonly FileDiff[]): FileDiff[] {
  if (action.level === "messageAction") return diffs.filter(({ diffId }) => diffId.filepath);
  const ofFile = diffs.filter(({ diffId }) => diffId.filepath === action.action.filename);
  // Without a toolCallId on the action this is empty, and the choice falls back to the path alone.
  const ofCall = ofFile.filter(({ diffId }) => action.toolCallId && diffId.toolCallId === action.toolCallId);
  if (ofCall.length) return ofCall;
  return action.level === "chunkAction" ? ofFile.slice(0, 1) : ofFile;
}

export function decide({ level, action }: DiffAction, diff: FileDiff, before: AcceptedMap): AcceptedMap {
  if (level === "chunkAction") return decideChange(action, before);
  // An edit without a parts list has nothing to decide on, so the same `before` object comes back.
  const parts = diff.diffMergeResults?.diffPartsList;
  return parts ? decideFile(action, parts, before) : before;
}

function decideChange({ type, diffInteractiveIndex }: ChunkAction, before: AcceptedMap): AcceptedMap {
  // Dropping the index leaves the change undecided, which differs from false. With {0: true, 1:
  // false}, undo on 1 gives {0: true}.
  const { [diffInteractiveIndex]: _, ...others } = before;
  return type === "undo" ? others : { ...others, [diffInteractiveIndex]: type === "accept" };
}

function decideFile(
  { type }: Pick<FileAction, "type">,
  parts: NonNullable<NonNullable<FileDiff["diffMergeResults"]>["diffPartsList"]>,
  before: AcceptedMap,
): AcceptedMap {
  if (type === "undo") return {};
  const accepted = decideAll(parts, true);
  if (type === "accept") return accepted;
  // Earlier decisions win because they are spread last, and indexes beyond the last change are
  // dropped. With three changes, all accepted by default, {1: false, 7: true} gives {0: true, 1:
  // false, 2: true}.
  const known = Object.entries(before).filter(([index]) => Number(index) < countChanges(parts));
  return { ...accepted, ...Object.fromEntries(known) };
}
