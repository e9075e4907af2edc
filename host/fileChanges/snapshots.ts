import { access, chmod, constants, copyFile, mkdir, open, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { AcceptedMap, ReviewNews } from "../../contract";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { rename } from "../storage/rename";

/** One file of a chat as it was before the chat changed it. */
export interface Snapshot {
  snapshotId: string;
  createdAt: number;
  /** absolute; the key within the chat */
  filePath: string;
  baselineExisted: boolean;
  baselineMode?: number;
  /** the topmost folder that was made for the file */
  madeFolder?: string;
  /** the commit on which the baseline stands; null where there was none */
  head?: string | null;
  /** the agent's calls that have written the file since it was last accepted */
  calls?: string[];
  /** the user has finished reviewing it */
  completed: boolean;
  /** hash of what the window last got or the host last wrote; null for a missing file */
  lastSeen: string | null;
  /** hash of the file as the chat or its review left it */
  written?: string | null;
  /** hash of the chat's text while the file is back at its baseline, as after `git stash` */
  away?: string | null;
  /** somebody else has changed lines that the chat wrote, so a revert takes their work too */
  isMixed?: boolean;
  /** the file didn't exist before the review last wrote it */
  wasMissing?: boolean;
  /** set once the file was reverted: how it was before, so that the revert can be undone */
  reverted?: {
    existed: boolean;
    mode?: number;
    at?: number;
    /** it belongs to an earlier reply, so only the whole chat's review offers the undo */
    isEarlier?: true;
  };
  /** the user's decisions on the changes from "baseline" to "proposed", already carried out in the file */
  decisions?: AcceptedMap;
  /** while the review writes the file: what the snapshot becomes once the file has this hash */
  underWay?: Pick<Snapshot, "decisions" | "reverted"> & { hash: string | null };
}

/**
 * The texts that a snapshot keeps of its file. "baseline" is the file before the chat, with what was accepted since;
 * "written" is how the chat left it, "proposed" how it was before the user's first decision, and "reverted" what a
 * revert replaced.
 */
type Part = "baseline" | "written" | "proposed" | "reverted";
const PARTS: readonly Part[] = ["baseline", "written", "proposed", "reverted"];

const KEEP_REVERTED_MS = 7 * 24 * 60 * 60 * 1000;

/** The snapshots of one chat, kept in a folder of their own: a list, and the files' very bytes. */
export interface ChatSnapshots {
  /** in the order in which they were taken */
  rows: Snapshot[];
  save(): Promise<void>;
  /** Notes for the model that the user has reverted a file's changes, or undone the revert. */
  noteReview(filePath: string, isPutBack: boolean): void;
  /** Notes that a review kept some of a file's changes; `before` and `after` are hashes of its text. */
  notePartialReview(filePath: string, before: string | null, after: string | null): void;
  /** Drops the news of a file that the model has written anew, since it knows the text now. */
  dropNews(filePath: string): void;
  /** Answers what the model hasn't been told yet, for the turn with this token. It's kept until `noteTold`. */
  takeNews(turnToken: string): Promise<ReviewNews[]>;
  /** Drops the news that this turn took. Call it when the message that tells them is in the chat. */
  noteTold(turnToken: string): Promise<void>;
  /** a turn has taken news that the chat doesn't hold yet */
  isTelling(): boolean;
  /** Copies a file's bytes; they are on the disk when this ends. */
  keep(snapshotId: string, part: Part, path: string): Promise<void>;
  discard(snapshotId: string, part: Part): Promise<void>;
  replace(snapshotId: string, part: Part, content: string | Buffer): Promise<void>;
  read(snapshotId: string, part: Part): Promise<Buffer>;
  pathOf(snapshotId: string, part: Part): string;
  forget(snapshot: Snapshot): Promise<void>;
  removeAll(): Promise<void>;
}

export const listOf = (folder: string): string => join(folder, "snapshots.json");

export async function openSnapshots(
  folder: string,
  reportDamage: (what: string) => void,
): Promise<ChatSnapshots> {
  const listPath = listOf(folder);
  const {
    rows: stored,
    news: untold,
    believed: storedBeliefs,
  } = await readRecordFile(listPath, reportDamage, {
    rows: [{ snapshotId: "string", filePath: "string", baselineExisted: "boolean" }],
    news: [{ filePath: "string", isPutBack: "boolean" }],
    believed: [{ filePath: "string" }],
  });
  const rows = (stored ?? []) as Snapshot[];
  const news = new Map(
    ((untold ?? []) as ReviewNews[]).map(({ filePath, isPutBack }) => [filePath, isPutBack]),
  );
  /** for each file that was reviewed in part, the hash of the text that the model believes it has */
  const believed = new Map(
    ((storedBeliefs ?? []) as { filePath: string; hash?: string }[]).map(({ filePath, hash }) => [
      filePath,
      hash ?? null,
    ]),
  );
  const listNews = () => [...news].map(([filePath, isPutBack]) => ({ filePath, isPutBack }));
  const listBeliefs = () =>
    [...believed].map(([filePath, hash]) => ({ filePath, ...(hash !== null && { hash }) }));
  /** the news that a turn has taken, until `noteTold` */
  let telling:
    | { turnToken: string; news: Map<string, boolean>; believed: Map<string, string | null> }
    | undefined;
  const save = createSaver(
    listPath,
    () => JSON.stringify({ rows, news: listNews(), believed: listBeliefs() }),
    { flush: true },
  );
  const pathOf = (snapshotId: string, part: Part) => join(folder, `${snapshotId}.${part}`);

  const discard = (snapshotId: string, part: Part) => rm(pathOf(snapshotId, part), { force: true });

  const forget = async (snapshot: Snapshot) => {
    const place = rows.indexOf(snapshot);
    if (place >= 0) rows.splice(place, 1);
    await save();
    for (const part of PARTS) await discard(snapshot.snapshotId, part);
  };
  // Reverts are kept for a week: a window can still undo them after the host was restarted.
  const oldest = Date.now() - KEEP_REVERTED_MS;
  for (const row of rows.filter(({ reverted }) => reverted && (reverted.at ?? 0) < oldest)) await forget(row);

  return {
    rows,
    save: async () => {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await save();
    },
    noteReview: (filePath, isPutBack) => {
      // A revert that was undone before the model heard of it needn't be told.
      if (news.get(filePath) === !isPutBack) news.delete(filePath);
      else news.set(filePath, isPutBack);
    },
    notePartialReview: (filePath, before, after) => {
      if (!believed.has(filePath)) believed.set(filePath, before);
      else if (believed.get(filePath) === after) believed.delete(filePath);
    },
    dropNews: (filePath) => {
      for (const map of [news, believed, telling?.news, telling?.believed]) map?.delete(filePath);
    },
    takeNews: async (turnToken) => {
      const partial = [...believed.keys()].filter((filePath) => news.get(filePath) !== false);
      const untold: ReviewNews[] = [
        ...listNews(),
        ...partial.map((filePath) => ({ filePath, isPutBack: false, isPartial: true as const })),
      ];
      telling = { turnToken, news: new Map(news), believed: new Map(believed) };
      return Promise.all(
        untold.map((one) =>
          access(one.filePath).then(
            () => one,
            () => ({ ...one, isGone: true as const }),
          ),
        ),
      );
    },
    noteTold: async (turnToken) => {
      if (telling?.turnToken !== turnToken) return;
      // What the user has undone meanwhile is news again.
      for (const [filePath, isPutBack] of telling.news)
        if (news.get(filePath) === isPutBack) news.delete(filePath);
        else news.set(filePath, !isPutBack);
      for (const [filePath, hash] of telling.believed)
        if (believed.get(filePath) === hash) believed.delete(filePath);
        else believed.set(filePath, hash);
      telling = undefined;
      await save();
    },
    isTelling: () => telling !== undefined && telling.news.size + telling.believed.size > 0,
    keep: async (snapshotId, part, path) => {
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const target = pathOf(snapshotId, part);
      await copyFile(path, `${target}.tmp`, constants.COPYFILE_FICLONE);
      // The copy of a read-only file is read-only too, but Windows only flushes a file that is open for writing.
      await chmod(`${target}.tmp`, 0o600);
      const copy = await open(`${target}.tmp`, "r+");
      await copy.datasync().finally(() => copy.close());
      await rename(`${target}.tmp`, target);
    },
    discard,
    replace: async (snapshotId, part, content) => {
      const target = pathOf(snapshotId, part);
      await writeFile(`${target}.tmp`, content, { mode: 0o600, flush: true });
      await rename(`${target}.tmp`, target);
    },
    read: (snapshotId, part) => readFile(pathOf(snapshotId, part)),
    pathOf,
    forget,
    removeAll: async () => {
      rows.length = 0;
      news.clear();
      believed.clear();
      telling = undefined;
      await rm(folder, { recursive: true, force: true });
    },
  };
}
