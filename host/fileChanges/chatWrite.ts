import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { inPortions } from "../async/inPortions";
import { isInside } from "../disk/followLinks";
import { inEncodingOf } from "../disk/writeFile";
import { dropDecisions } from "./accepted";
import { findMadeFolder } from "./madeFolders";
import { noteMixedWork, noteOthersWork, noteOwnWrite } from "./noteWork";
import { hashOfBytes, LARGEST_SHOWN_BYTES, readContent, readHash } from "./readContent";
import { joinRenames, movedPath, type Rename } from "./renames";
import { headOf } from "./repositories";
import { hashOf, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { noteWrite, saveNotes } from "./writeNoted";

/**
 * Describes a file that a chat is writing at the moment. `row` is the record that lets the user review the file's
 * changes.
 */
export interface BegunWrite {
  row: Snapshot;
  /** hash of the file's content before the write; null if there was no file */
  before: string | null;
  /** the file's earlier record, which `row` has replaced; it's put back if the write fails */
  replaced?: Snapshot;
}

const createRow = async (filePath: string, baselineExisted: boolean, baselineMode?: number) => ({
  snapshotId: randomUUID(),
  createdAt: Date.now(),
  filePath,
  baselineExisted,
  baselineMode,
  head: await headOf(filePath),
  completed: false,
  lastSeen: null,
});

/**
 * Call this before a chat writes a file. If the file isn't under review yet, its present content is stored, so that the
 * user can later see what the chat has changed.
 */
export async function beginChatWrite(
  chat: ReviewedChat,
  filePath: string,
  newContent: string | Buffer | null,
): Promise<BegunWrite> {
  const { snapshots, beingWritten } = chat;
  // This notes what the chat is about to write. If the program crashes, the next start can tell from this note that the
  // chat made the change.
  const written = await inEncodingOf(filePath, newContent);
  const willBeWritten = (row: Snapshot) => noteWrite(row, written, {});
  const known = unrevertedRows(chat).find((row) => row.filePath === filePath);
  const content = await readContent(filePath);
  const before = hashOf(content);
  if (known && !known.completed) {
    await (chat.runningCommands > 0 ? noteMixedWork : noteOthersWork)(chat, known);
    if (known.isOnlyMoved) await snapshots.keep(known.snapshotId, "baseline", filePath);
    willBeWritten(known);
    await saveNotes(chat, [known]);
    beingWritten.add(known);
    return { row: known, before };
  }
  const row: Snapshot = {
    ...(await createRow(filePath, content !== null, content?.mode)),
    madeFolder: content ? undefined : await findMadeFolder(unrevertedRows(chat), filePath),
    lastSeen: before,
  };
  if (content) await snapshots.keep(row.snapshotId, "baseline", filePath);
  const { rows } = snapshots;
  if (known) rows.splice(rows.indexOf(known), 1);
  rows.push(row);
  willBeWritten(row);
  await snapshots.save().catch((error) => {
    rows.splice(rows.indexOf(row), 1, ...(known ? [known] : []));
    throw error;
  });
  beingWritten.add(row);
  return { row, before, replaced: known };
}

export async function finishChatWrite(
  chat: ReviewedChat,
  write: Pick<BegunWrite, "row" | "replaced">,
  callId?: string,
): Promise<void> {
  await noteChatWrite(chat, write, callId);
  await chat.saveAndTell();
}

async function noteChatWrite(
  chat: ReviewedChat,
  { row, replaced }: Pick<BegunWrite, "row" | "replaced">,
  callId?: string,
): Promise<void> {
  chat.beingWritten.delete(row);
  row.underWay = row.isAutoCommitted = undefined;
  if (replaced) await chat.snapshots.forget(replaced);
  await dropDecisions(chat, row);
  if (callId) row.calls = [...(row.calls ?? []), callId];
  const reverts = chat.snapshots.rows.flatMap(({ filePath, reverted }) =>
    reverted ? { filePath, reverted, at: reverted.at ?? 0 } : [],
  );
  const last = Math.max(...reverts.map(({ at }) => at));
  for (const { filePath, reverted, at } of reverts)
    if (filePath === row.filePath || at < last) reverted.isOvertaken = true;
  row.changedAt = Date.now();
  await noteOwnWrite(chat, row);
  chat.snapshots.dropNews(row.filePath);
  chat.fileCaptured(row.filePath, "currentChatWrite");
}

/** A file that a command of the chat has written, made or deleted. */
export interface CommandWrite {
  /** absolute */
  filePath: string;
  /** the file's content before the command; null if there was no file */
  before: Buffer | null;
  mode?: number;
  /** set if the command has also renamed the file, or its folder */
  renamed?: Rename;
  /** set if the user may have saved the file while the command ran */
  mayBeUsers?: boolean;
}

/**
 * Where the changes come from that are found after a command of the chat:
 * - "command": all that the command has written is known. Whatever else has changed meanwhile is somebody else's work.
 * - "git": the command has made a commit, switched to another one or the like, and Git has written the files.
 * - "unknown": too much has changed to tell, for example because the command has unpacked something.
 */
export type ChangeSource = "command" | "git" | "unknown";

/** Files that were renamed and then changed are known by their new path, with their old content. */
export function joinMoves(writes: readonly CommandWrite[], moves: readonly Rename[]): CommandWrite[] {
  const files = new Map(writes.map((write) => [write.filePath, write]));
  const joined: CommandWrite[] = [];
  for (const write of writes) {
    // What the command has made is already known by its present path.
    if (write.before === null) continue;
    let { filePath, renamed } = write;
    for (const move of moves) {
      if (!isInside(filePath, move.from)) continue;
      renamed = joinRenames(renamed, move, filePath);
      filePath = movedPath(filePath, move);
    }
    if (filePath === write.filePath) continue;
    joined.push({ ...write, filePath, renamed });
    // The command may then have made a new file with the old name. If only the case of a name has changed, some disks
    // find the renamed file there.
    const isMadeAnew =
      existsSync(write.filePath) &&
      filePath.toLowerCase() !== write.filePath.toLowerCase() &&
      !moves.some(({ to }) => to === write.filePath);
    if (isMadeAnew) files.set(write.filePath, { ...write, before: null });
    else files.delete(write.filePath);
  }
  for (const write of joined) files.set(write.filePath, write);
  return [...files.values()];
}

/**
 * The chat may have renamed a folder before, and now a file in it. If the folder's rename is still under review, this
 * returns both as one.
 */
function withFolder(rows: readonly Snapshot[], rename: Rename): Rename | undefined {
  const isOfFolder = ({ renamed }: Snapshot) =>
    renamed && renamed.to !== rename.from && isInside(rename.from, renamed.to);
  return joinRenames(rows.find(isOfFolder)?.renamed, rename, rename.from);
}

/** Puts such files under review, as if one of the agent's tools had written them. */
export async function noteCommandWrites(chat: ReviewedChat, writes: readonly CommandWrite[]): Promise<void> {
  const { snapshots } = chat;
  const rows = unrevertedRows(chat);
  const byPath = new Map(rows.map((row) => [row.filePath, row]));
  const note = async ({ filePath, before, mode, renamed, mayBeUsers }: CommandWrite) => {
    const present = await readContent(filePath);
    const known = byPath.get(filePath);
    // A file that the chat has made and deleted is nothing to review. But if somebody else had written in it, the review
    // must be able to bring it back, so the deletion counts as a change of its own.
    const isOthersToo = known && !known.baselineExisted && (known.othersLines ?? known.othersVersion);
    const losesOthers = before && !present && isOthersToo;
    if (known && !known.completed && !losesOthers) {
      known.mayBeUsers ||= mayBeUsers;
      return hashOf(present) === known.written ? undefined : noteChatWrite(chat, { row: known });
    }
    if (hashOf(present) === (before && hashOfBytes(before))) return;
    const row: Snapshot = {
      ...(await createRow(filePath, before !== null, before ? (present?.mode ?? mode) : undefined)),
      renamed: renamed && withFolder(rows, renamed),
      madeFolder: before && !renamed ? undefined : await findMadeFolder(rows, filePath, chat.commandsBegan),
      mayBeUsers,
    };
    if (before) await snapshots.replace(row.snapshotId, "baseline", before);
    snapshots.rows.push(row);
    await noteChatWrite(chat, { row, replaced: known });
  };
  await inPortions(writes, note);
  await chat.saveAndTell();
}

/** Returns the file at `path`, or a file in the folder at `path`. Leaves out those in `known`. */
async function findFile(path: string, known: ReadonlySet<string>): Promise<string | undefined> {
  const stats = await lstat(path);
  if (stats.isFile() && stats.size <= LARGEST_SHOWN_BYTES && !known.has(path)) return path;
  for (const name of stats.isDirectory() ? await readdir(path) : []) {
    const found = await findFile(join(path, name), known);
    if (found) return found;
  }
}

/**
 * Call this when a command of the chat has renamed a file or folder. If no file under review shows this yet, the file comes
 * under review, or one of those in the folder. This doesn't save the review.
 */
export async function noteMove(chat: ReviewedChat, rename: Rename): Promise<void> {
  if (!existsSync(rename.to)) return;
  const { snapshots } = chat;
  const rows = unrevertedRows(chat);
  const renamed = withFolder(rows, rename);
  if (!renamed || renamed.from === renamed.to || rows.some((row) => row.renamed?.to === renamed.to)) return;
  const filePath = await findFile(renamed.to, new Set(rows.map((row) => row.filePath)));
  if (!filePath) return;
  const content = await readContent(filePath);
  const row: Snapshot = {
    ...(await createRow(filePath, true, content?.mode)),
    renamed,
    madeFolder: await findMadeFolder(rows, filePath, chat.commandsBegan),
  };
  // Another command that is still running may change the file.
  if (chat.runningCommands <= 1 && !content?.isExact) row.isOnlyMoved = true;
  else await snapshots.keep(row.snapshotId, "baseline", filePath);
  await noteOwnWrite(chat, row);
  snapshots.rows.push(row);
}

/** Copies of files that were only moved, by the files' paths. */
export type CopiesOfMoved = Map<string, Promise<string>>;

/**
 * Call this before a command of the chat starts, which may change files that the chat has only moved until now. Both reviews
 * of the chat share their `copies`.
 */
export async function keepMoved(chat: ReviewedChat, copies: CopiesOfMoved): Promise<void> {
  const { snapshots } = chat;
  const moved = unrevertedRows(chat).filter(({ isOnlyMoved, completed }) => isOnlyMoved && !completed);
  await inPortions(moved, ({ snapshotId, filePath }) => {
    const copying = (copies.get(filePath) ?? Promise.resolve(filePath)).then(async (source) => {
      // If the disk is full, the command still runs.
      await snapshots.keep(snapshotId, "baseline", source).catch(() => {});
      return snapshots.pathOf(snapshotId, "baseline");
    });
    copies.set(filePath, copying);
    return copying;
  });
  if (moved.length) await snapshots.save();
}

/**
 * Call this if the write has failed. If the file stayed as it was, the snapshot made for this write is deleted. If the
 * file has changed nevertheless, the write counts as made.
 */
export async function cancelChatWrite(chat: ReviewedChat, write: BegunWrite): Promise<void> {
  const { row, before, replaced } = write;
  if ((await readHash(row.filePath)) !== before) return finishChatWrite(chat, write);
  chat.beingWritten.delete(row);
  row.underWay = undefined;
  // An earlier write of the chat has made this snapshot.
  if (row.written !== undefined) return;
  if (replaced) chat.snapshots.rows.push(replaced);
  await chat.snapshots.forget(row);
}
