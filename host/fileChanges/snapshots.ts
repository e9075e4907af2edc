import { chmod, constants, copyFile, link, mkdir, open, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { AcceptedMap } from "../../contract";
import { isInside } from "../disk/followLinks";
import { inEncodingOf } from "../disk/writeFile";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { rename } from "../storage/rename";
import { replaceFile } from "../storage/replaceFile";
import { createModelNews, type ModelNews } from "./modelNews";
import type { Rename } from "./renames";

/**
 * A chat's agent can change files. The user then reviews the changes, and accepts or rejects them. When they reject a
 * change, the review writes the file without it. A snapshot is what the review must know about one of these files. The
 * file's "baseline" is its content without the changes that are under review.
 */
export interface Snapshot {
  snapshotId: string;
  createdAt: number;
  /** absolute */
  filePath: string;
  /** by which the file is found again if somebody moves it (`readIdentity`); missing while there is no file */
  identity?: string;
  /** where the file was before it was moved or renamed, since the chat's messages still name it so */
  formerPaths?: string[];
  /** false if the chat made the file */
  baselineExisted: boolean;
  baselineMode?: number;
  /**
   * Set if the chat has only moved the file, and it isn't text but a photo or the like. It then has no copies, since the file
   * itself is its baseline. `keepMoved` copies it before the chat can change it.
   */
  isOnlyMoved?: true;
  /** set if a command of the chat has renamed the file, or its folder, since the user last accepted the file */
  renamed?: Rename;
  /** the topmost folder that the chat made for this file or an earlier one */
  madeFolder?: string;
  /** the latest known place in Git's log of the file's repository (`readPlace`); null if there was no commit */
  head?: string | null;
  /** set if the file was committed automatically since the chat last wrote it */
  isAutoCommitted?: true;
  /** the agent's tool calls that have written the file since the user last accepted it */
  calls?: string[];
  /** the user has finished reviewing the file */
  completed: boolean;
  /** hash of the text that Vantre's window last got or the host last wrote; null for a missing file */
  lastSeen: string | null;
  /** when the chat last wrote or moved the file; missing if that was when this snapshot was taken */
  changedAt?: number;
  /** hash of the file after the last write by the chat or by the user's review */
  written?: string | null;
  /** hash of the file after the user last accepted or reverted changes */
  reviewed?: string | null;
  /**
   * The chat's changes can disappear from the file and come back later, for example with `git stash`. While they are
   * gone, this is the hash of the text that contained them.
   */
  away?: string | null;
  /**
   * Set if somebody else has changed the file since the last write by the chat or by the user's review. The copies
   * "ownWritten" and "ownBaseline" are then from before that. All later texts are compared with them, so nothing is left
   * of changes that somebody has undone.
   */
  own?: Pick<Snapshot, "baselineExisted">;
  /** the file changed while a command of the chat was running, so a revert may also remove somebody else's changes */
  isMixed?: boolean;
  /** the user may have saved the file while a command ran, so a revert keeps this version beside it, unless it's text */
  mayBeUsers?: boolean;
  /**
   * Lines that somebody else has written, set if they're among those of the chat. No revert removes them: if it deletes the
   * file, that goes to the trash. If a line stands in the file several times, it's noted as often.
   */
  othersLines?: string[];
  /**
   * Set if somebody else may have changed a file that isn't text, such as a letter. This is the hash of their version.
   * Their changes can't be told apart from those of the chat, and can still be in the file after the chat has written
   * it again. So a revert keeps the file's present version beside it.
   */
  othersVersion?: string;
  /** set once the file or some of its changes were reverted: how it was before, so that this can be undone */
  reverted?: {
    existed: boolean;
    mode?: number;
    at?: number;
    /**
     * The user can review the last reply or the whole chat. This revert belongs to an earlier reply, so it can only be
     * undone in the review of the whole chat.
     */
    isEarlier?: true;
    /**
     * This revert can't be undone any more, since the chat has written the same file again, or has written any file
     * after a later revert.
     */
    isOvertaken?: true;
  };
  /** which of the chat's changes the user has accepted or rejected; the file already agrees with these decisions */
  decisions?: AcceptedMap;
  /**
   * Stored before the file is written, and removed afterwards. If the program crashes in between, it compares the file
   * with this hash at the next start. If they agree, the file was written, and the snapshot takes over the `decisions`
   * and `reverted` that are given here.
   */
  underWay?: Pick<Snapshot, "decisions" | "reverted"> & { hash: string | null };
}

/**
 * The copies that a snapshot keeps of its file:
 * - "baseline": without the changes that are under review
 * - "written": after the last write by the chat or by the user's review
 * - "proposed": before the user accepted or rejected any of its changes
 * - "reverted": before it was reverted
 * - "ownWritten" and "ownBaseline": see `Snapshot.own`
 */
type Part = (typeof PARTS)[number];
const PARTS = ["baseline", "written", "proposed", "reverted", "ownWritten", "ownBaseline"] as const;

const KEEP_REVERTED_MS = 7 * 24 * 60 * 60 * 1000;

/** The snapshots of one chat, stored in one folder: a list, and exact copies of the files. */
export interface ChatSnapshots extends ModelNews {
  /** in the order in which they were taken */
  rows: Snapshot[];
  /** the files of which the user has accepted or committed changes that are no longer under review */
  kept: Set<string>;
  save(): Promise<void>;
  /** Copies a file or another copy, and waits until the copy is safely on the disk. */
  keep(snapshotId: string, part: Part, path: string): Promise<void>;
  discard(snapshotId: string, part: Part): Promise<void>;
  replace(snapshotId: string, part: Part, content: string | Buffer): Promise<void>;
  read(snapshotId: string, part: Part): Promise<Buffer>;
  pathOf(snapshotId: string, part: Part): string;
  forget(snapshot: Snapshot): Promise<void>;
  removeAll(): Promise<void>;
}

export const listOf = (folder: string): string => join(folder, "snapshots.json");

async function copySafely(path: string, target: string): Promise<void> {
  await copyFile(path, `${target}.tmp`, constants.COPYFILE_FICLONE);
  // The copy of a read-only file is read-only too, but Windows only flushes a file that is open for writing.
  await chmod(`${target}.tmp`, 0o600);
  const copy = await open(`${target}.tmp`, "r+");
  await copy.datasync().finally(() => copy.close());
  await rename(`${target}.tmp`, target);
}

/** Gives a file a second name. Returns false if something has that name, or the disk can't do this. */
const tryLink = (path: string, name: string): Promise<boolean> =>
  link(path, name).then(
    () => true,
    () => false,
  );

export async function openSnapshots(
  folder: string,
  reportDamage: (what: string) => void,
): Promise<ChatSnapshots> {
  const listPath = listOf(folder);
  const stored = await readRecordFile(listPath, reportDamage, {
    rows: [{ snapshotId: "string", filePath: "string", baselineExisted: "boolean" }],
    reviewed: [{ filePath: "string" }],
    names: [{ from: "string", to: "string" }],
    "kept?": ["string"],
  });
  const rows = (stored.rows ?? []) as Snapshot[];
  const kept = new Set(stored.kept as string[] | undefined);
  const { news, toStore, clear } = createModelNews(stored, rows, () => save());
  const save = createSaver(listPath, () => JSON.stringify({ rows, kept: [...kept], ...toStore() }), {
    flush: true,
  });
  const copyOf = (snapshotId: string, part: Part) => join(folder, `${snapshotId}.${part}`);
  /** If the file was only moved, returns its snapshot. The file itself then serves as these two copies. */
  const findMoved = (snapshotId: string, part: Part) =>
    part === "baseline" || part === "reverted"
      ? rows.find((row) => row.isOnlyMoved && row.snapshotId === snapshotId)
      : undefined;
  const pathOf = (snapshotId: string, part: Part) =>
    findMoved(snapshotId, part)?.filePath ?? copyOf(snapshotId, part);

  /** From now on, the copy counts, and no longer the file. */
  const noteCopy = (snapshotId: string, part: Part) => {
    const moved = findMoved(snapshotId, part);
    if (moved) moved.isOnlyMoved = undefined;
  };

  const discard = (snapshotId: string, part: Part) => rm(copyOf(snapshotId, part), { force: true });

  const forget = async (snapshot: Snapshot) => {
    const place = rows.indexOf(snapshot);
    if (place >= 0) rows.splice(place, 1);
    if (snapshot.completed && !snapshot.reverted) kept.add(snapshot.filePath);
    await save();
    for (const part of PARTS) await discard(snapshot.snapshotId, part);
  };
  // Reverts are kept for a week, so that they can be undone even after the host was restarted.
  const oldest = Date.now() - KEEP_REVERTED_MS;
  for (const row of rows.filter(({ reverted }) => reverted && (reverted.at ?? 0) < oldest)) await forget(row);

  return {
    ...news,
    rows,
    kept,
    save: async () => {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await save();
    },
    keep: async (snapshotId, part, path) => {
      if (part === "reverted" && findMoved(snapshotId, part)) return;
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const target = copyOf(snapshotId, part);
      // Copies are only replaced, never changed. So two of them can be the same file, which takes no space.
      if (!isInside(path, dirname(folder)) || !(await tryLink(path, target))) await copySafely(path, target);
      noteCopy(snapshotId, part);
    },
    discard,
    replace: async (snapshotId, part, content) => {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const target = copyOf(snapshotId, part);
      await replaceFile(target, await inEncodingOf(target, content), { mode: 0o600, flush: true });
      noteCopy(snapshotId, part);
    },
    read: (snapshotId, part) => readFile(pathOf(snapshotId, part)),
    pathOf,
    forget,
    removeAll: async () => {
      rows.length = 0;
      kept.clear();
      clear();
      await rm(folder, { recursive: true, force: true });
    },
  };
}
