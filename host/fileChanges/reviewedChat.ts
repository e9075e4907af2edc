import { basename } from "node:path";
import type { AcceptedMap } from "../../contract";
import type { ChangedLines } from "./countChangedLines";
import { type Content, readContent } from "./readContent";
import type { ChatSnapshots, Snapshot } from "./snapshots";

export type CountedText = Pick<Content, "text" | "hash">;

/** One chat under review, as the operations on it need it. */
export interface ReviewedChat {
  snapshots: ChatSnapshots;
  /** The windows forget their decisions on this file and look at it afresh. */
  fileCaptured(filePath: string, reason: "currentChatWrite" | "externalChange"): void;
  /** The windows ask for the list again, soon after the answer that is under way. */
  changed(): void;
  /** Files on which the user has just decided, as a whole or in part. */
  decided: Set<string>;
  acceptedText(baseline: string, proposed: string, decisions: AcceptedMap): Promise<string>;
  countChangedLines(before: CountedText | null, after: CountedText | null): Promise<ChangedLines>;
  withOthersChanges(baseline: string, written: string, current: string): Promise<string | null>;
  /** While one runs, a change of a file counts as the chat's. */
  runningCommands: number;
  /** The chat itself is about to write them. */
  beingWritten: Set<Snapshot>;
}

export const hashOf = (content: Content | null): string | null => content?.hash ?? null;

/** The snapshots that stand for a change: those taken back only wait for an undo. */
export const openRows = ({ snapshots }: ReviewedChat): Snapshot[] =>
  snapshots.rows.filter((row) => !row.reverted);

/** Reviewing writes only to files that the chat has changed. */
export function rowOf(chat: ReviewedChat, filePath: string): Snapshot {
  const row = openRows(chat).find((known) => known.filePath === filePath);
  if (!row) throw new Error(`${filePath} isn't among the files that this chat changed.`);
  return row;
}

/** The file now. It must be what the window last saw, or a click would destroy somebody else's work. */
export async function readUntouched(chat: ReviewedChat, row: Snapshot): Promise<Content | null> {
  const content = await readContent(row.filePath);
  if (hashOf(content) === row.lastSeen && !chat.beingWritten.has(row)) return content;
  chat.fileCaptured(row.filePath, "externalChange");
  chat.changed();
  throw new Error(`${basename(row.filePath)} has changed meanwhile, so it was left as it is.`);
}
