import type { TurnCall } from "../turnCall";
import { compactBetweenTurns } from "./compactBetweenTurns";
import { compactRunningTurn } from "./compactRunningTurn";
import { dropOldestMessages } from "./dropOldestMessages";
import { evictBeforeLastWrite, evictOldestFraction } from "./evictToolResults";
import { halveTranscripts } from "./halveTranscripts";

/** One way to make a prompt shorter. */
export interface OverflowAction {
  name: string;
  /** false when there is nothing left to gain this way */
  reduce(call: TurnCall): Promise<boolean>;
  /** the request after it leaves out the results of tools, too */
  stripsToolResults?: boolean;
  /** it costs no model call, so its gain is estimated before anything is sent */
  isEviction?: boolean;
  /** how often it may be tried before the next way */
  rounds?: number;
}

const evictUntilWrite: OverflowAction = {
  name: "evict results before the last written file",
  reduce: evictBeforeLastWrite,
  isEviction: true,
};
const evictHalf: OverflowAction = {
  name: "evict oldest 50%",
  reduce: (call) => evictOldestFraction(call, 0.5),
  isEviction: true,
};
const evictMost: OverflowAction = {
  name: "evict oldest 80%",
  reduce: (call) => evictOldestFraction(call, 0.8),
  isEviction: true,
};
export const summarizeEarlierTurns: OverflowAction = {
  name: "inter-turn compaction",
  reduce: compactBetweenTurns,
  stripsToolResults: true,
};
export const summarizeRunningTurn: OverflowAction = {
  name: "intra-turn compaction",
  reduce: compactRunningTurn,
};
const shortenTranscripts: OverflowAction = {
  name: "halve the transcripts of summaries",
  reduce: halveTranscripts,
  stripsToolResults: true,
  rounds: 8,
};
const dropMessages: OverflowAction = {
  name: "drop oldest messages",
  reduce: dropOldestMessages,
  stripsToolResults: true,
  rounds: 8,
};

const LAST_RESORTS = [shortenTranscripts, dropMessages];
const EVICTIONS = [evictUntilWrite, evictHalf, evictMost];
const SUMMARIES = [summarizeEarlierTurns, summarizeRunningTurn];

/** The actions in their usual order, from cheap to drastic. */
export const USUAL_ORDER: readonly OverflowAction[] = [...EVICTIONS, ...SUMMARIES, ...LAST_RESORTS];
/** The order for a turn whose results are mostly gone already. */
export const SUMMARIES_FIRST: readonly OverflowAction[] = [...SUMMARIES, ...EVICTIONS, ...LAST_RESORTS];
