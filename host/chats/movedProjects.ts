import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile, rm } from "node:fs/promises";
import { basename, join, relative, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { createQueues } from "../async/inOrder";
import { answers, LONGEST_WAIT_MS } from "../storage/answers";
import { createSaver } from "../storage/createSaver";
import { ignoreMissing } from "../storage/ignoreMissing";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import { rename } from "../storage/rename";
import { replaceFile } from "../storage/replaceFile";
import type { Seal } from "../storage/seals";
import { changeHistory } from "./history/copyHistory";
import { HistoryFile } from "./history/historyFile";
import { HISTORY_FILE } from "./history/openHistories";
import type { LinkGuard } from "./linkGuard";
import { INDEX_FILE } from "./records/recordIndex";
import { changeRecord } from "./sideRecords/sideRecords";

/**
 * A project's chats are stored in its folder, so they are copied or moved with it. Afterwards, they are corrected here.
 * The chats in a copy get new ids, so that no two chats have the same id. In a moved folder, only the paths in the
 * chats change.
 */
export interface MovedProjects {
  /** call this before the project's chats are read */
  settle(project: Project, chats: string): Promise<void>;
  /** call this before a chat's history is read */
  prepareHistory(folder: string): Promise<void>;
}

export interface MovedProjectsOptions {
  path: string;
  known: KnownProjects;
  links: LinkGuard;
  seal(project: Project): Seal;
  /** called after a project was moved, to correct the paths of the changed files that the user is reviewing */
  moved?(chatIds: string[], from: string, to: string): Promise<void>;
  reportDamage(what: string): void;
}

/** A project that was copied from the folder `from`. `newIds` maps the chats' old ids to their new ones. */
interface Renaming {
  from: string;
  newIds: Record<string, string>;
}

const CHAT = "chat-";
const AT_ONCE = 4;
export const ANY_UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;

export async function openMovedProjects(options: MovedProjectsOptions): Promise<MovedProjects> {
  const { path, known, links, seal, moved, reportDamage } = options;
  const stored = await readRecordFile(path, reportDamage, {
    "renaming?": { "*": { from: "string", newIds: { "*": "string" } } },
    "moved?": { "*": { from: "string", to: "string" } },
  });
  /**
   * Copied projects whose chats are just getting their new ids. The key is the copy's folder. This is stored, so that
   * the next start can finish the work after a crash.
   */
  const renaming = new Map(Object.entries((stored.renaming ?? {}) as Record<string, Renaming>));
  /**
   * Moved chats whose histories still contain the old paths. The key is the chat's id. The paths are corrected when the
   * history is first read, since correcting all histories at once would take long.
   */
  const movedHistories = new Map(
    Object.entries((stored.moved ?? {}) as Record<string, { from: string; to: string }>),
  );
  const save = createSaver(path, () =>
    JSON.stringify(
      { renaming: Object.fromEntries(renaming), moved: Object.fromEntries(movedHistories) },
      null,
      2,
    ),
  );
  const inOrder = createQueues();

  async function settle(project: Project, chats: string): Promise<void> {
    const { id: projectId, folder: to } = project;
    const mark = known.readMark(to);
    const isOwn = mark?.id === projectId;
    if (isOwn && mark.folder === to) return known.leaveMark(project);
    const ids = await idsIn(chats);
    const begun = renaming.get(to);
    // A project's folder has a mark, which is a file with the project's id. If the id belongs to another project, the
    // folder is a copy, and so are all chats in it.
    const copied = isOwn || begun ? [] : mark ? ids : await heldElsewhere(ids, project, chats);
    const from = begun?.from ?? mark?.folder ?? to;
    if (copied.length > 0 || begun) {
      const newIds = { ...begun?.newIds };
      for (const id of copied) newIds[id] ??= randomUUID();
      renaming.set(to, { from, newIds });
      await save();
      await giveNewIds(chats, new Map(Object.entries(newIds)), { from, to });
      renaming.delete(to);
      await save();
    } else if (from !== to) {
      const [change, own] = [inPlaceOf(from, to), seal(project)];
      const changeOwn = (text: string, file: string) => changeRecord(file, text, own, change);
      for (const id of ids) movedHistories.set(id, { from: movedHistories.get(id)?.from ?? from, to });
      await save();
      await severalAtOnce(ids, async (id) => {
        links.clearChat(join(chats, CHAT + id));
        await renameIn(await recordsIn(join(chats, CHAT + id, "records")), changeOwn);
      });
      await renameIn(layoutsIn(chats), changeOwn);
      await moved?.(ids, from, to);
    }
    // On a full or read-only disk the mark can't be written, but the project can still be read.
    await known.leaveMark(project).catch(() => {});
  }

  /**
   * Called for a folder without a mark. Returns the ids of those chats that another project has too, since these chats
   * must be copies.
   */
  async function heldElsewhere(ids: string[], project: Project, chats: string): Promise<string[]> {
    const others = new Set<string>();
    for (const other of ids.length > 0 ? known.all() : [])
      if (
        other !== project &&
        (await answers(other.folder, LONGEST_WAIT_MS)) &&
        known.readMark(other.folder)?.id === other.id
      )
        for (const id of await idsIn(join(other.folder, relative(project.folder, chats)))) others.add(id);
    return ids.filter((id) => others.has(id));
  }

  /** Gives chats their new ids. Corrects all references to the old ids and to files in the old project folder. */
  async function giveNewIds(
    chats: string,
    newIds: ReadonlyMap<string, string>,
    { from, to }: { from: string; to: string },
  ): Promise<void> {
    const moveFiles = inPlaceOf(from, to);
    const change = (text: string) => moveFiles(text).replace(ANY_UUID, (id) => newIds.get(id) ?? id);
    await severalAtOnce([...newIds], async ([id, newId]) => {
      const folder = join(chats, CHAT + id);
      if (!existsSync(folder)) return;
      links.clearChat(folder);
      const inOldFolder = inPlaceOf(folder, join(chats, CHAT + newId));
      await changeMessages(folder, (text) => inOldFolder(change(text)));
      await renameIn([join(folder, "chat.json"), ...(await recordsIn(join(folder, "records")))], change);
      await rename(folder, join(chats, CHAT + newId));
    });
    await renameIn(layoutsIn(chats), change);
    // The index is deleted, and made again later from the chats' folders.
    await rm(join(chats, INDEX_FILE), { force: true });
  }

  async function changeMessages(folder: string, change: (text: string) => string): Promise<void> {
    const history = join(folder, HISTORY_FILE);
    if (existsSync(history)) await changeHistory(new HistoryFile(history, reportDamage), change);
  }

  async function prepareHistory(folder: string): Promise<void> {
    const id = basename(folder).slice(CHAT.length);
    const moved = movedHistories.get(id);
    if (!moved || !folder.startsWith(moved.to + sep)) return;
    await changeMessages(folder, inPlaceOf(moved.from, moved.to));
    movedHistories.delete(id);
    await save();
  }

  // Projects are corrected one after another. If two copies without a mark were corrected at the same time, neither
  // would notice the other, and both would keep the same chat ids.
  return { settle: (project, chats) => inOrder("", () => settle(project, chats)), prepareHistory };
}

/** Works on a few items at the same time. This is faster, since each mostly waits for the disk. */
async function severalAtOnce<Item>(items: Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const left = [...items];
  while (left.length > 0) await Promise.all(left.splice(0, AT_ONCE).map(work));
}

/** Returns the files that store which tabs Vantre's windows have open for the project. */
export const layoutsIn = (chats: string) =>
  ["layout.json", "layout-studio.json"].map((name) => join(chats, name));

async function idsIn(chats: string): Promise<string[]> {
  const names = await readdir(chats).catch(() => []);
  return names.filter((name) => name.startsWith(CHAT)).map((name) => name.slice(CHAT.length));
}

/**
 * Returns the files in a chat's folder `records`, where Vantre's windows store things such as the chat's chosen model.
 */
export async function recordsIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true }).catch(() => []);
  return entries.flatMap((entry) =>
    entry.isFile() && entry.name.endsWith(".json") ? [join(entry.parentPath, entry.name)] : [],
  );
}

/** The addresses of local pages in browser tabs begin with one of these. */
const LOCAL_PAGES = ["file://", "vantre-file://local"];

/**
 * Returns a function that replaces the folder `from` by `to` in a JSON text. Paths and the addresses of local pages are
 * both changed.
 */
export function inPlaceOf(from: string, to: string): (text: string) => string {
  const inJson = (path: string) => JSON.stringify(path + sep).slice(1, -1);
  // An address has "%20" for a space.
  const inAddress = (path: string) => pathToFileURL(path + sep).pathname;
  return LOCAL_PAGES.reduce<(text: string) => string>(
    (change, start) => (text) =>
      text
        .split(start + inAddress(from))
        .map(change)
        .join(start + inAddress(to)),
    (text) => text.replaceAll(inJson(from), () => inJson(to)),
  );
}

export async function renameIn(
  files: string[],
  change: (text: string, file: string) => string,
): Promise<void> {
  for (const file of files) {
    const text = await readFile(file, "utf8").catch(ignoreMissing);
    const changed = text && change(text, file);
    if (changed && changed !== text) await replaceFile(file, changed);
  }
}
