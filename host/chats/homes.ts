import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile, rename, rm, stat } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { isRecord } from "../../contract";
import { createQueues } from "../files/disk/inOrder";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";
import { realFolder } from "../storage/realFolder";
import { replaceFile } from "../storage/replaceFile";
import type { Seal } from "../storage/seals";
import { changeHistory } from "./history/copyHistory";
import { HistoryFile } from "./history/historyFile";
import { HISTORY_FILE } from "./history/openHistories";
import { ignoreMissing } from "./ignoreMissing";
import type { LinkGuard } from "./linkGuard";
import { INDEX_FILE } from "./records/recordIndex";

/**
 * A chat is known by its id, so no two projects may hold the same one. Chats lie in their project's folder and
 * travel with it: when the folder was only moved they stay who they are, and when it was copied the copy's chats
 * get new ids before anybody sees them. A folder that was renamed is still the same one to the disk, by which it's
 * told from a copy that is opened first.
 */
export interface Homes {
  /** Call it before a project's chats are read. Answers the folder in which they lived before, if it was moved. */
  settle(project: string, chats: string): Promise<string | null>;
}

interface HomesOptions {
  path: string;
  /** vouches for what stands in a project's folder about where it was */
  seal: Seal;
  /** the projects that are known from elsewhere, for the first time that this is asked */
  recent: string[];
  links: LinkGuard;
  reportDamage(what: string): void;
}

/** The new ids that a copy's chats are getting, by the old ones. */
interface Renaming {
  from: string;
  newIds: Record<string, string>;
}

/** What a chats' folder says of the project that it belonged to last. */
interface Home {
  project: string;
  /** the disk's number for the project's folder */
  inode?: unknown;
}

const HOME_FILE = "home.json";
const CHAT = "chat-";
const AT_ONCE = 4;
const ANY_UUID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g;

export async function openHomes({ path, seal, recent, links, reportDamage }: HomesOptions): Promise<Homes> {
  const isNew = !existsSync(path);
  const stored = await readRecordFile(path, reportDamage, {
    "projects?": { "*": "string" },
    "renaming?": { "*": { from: "string", newIds: { "*": "string" } } },
  });
  /** every folder that has held chats, with the one from which they came */
  const projects = new Map(Object.entries((stored.projects ?? {}) as Record<string, string>));
  if (isNew) for (const project of recent) projects.set(project, "");
  /** by the copy's folder; what a killed host has begun goes on, or half of the names would lead nowhere */
  const renaming = new Map(Object.entries((stored.renaming ?? {}) as Record<string, Renaming>));
  const save = createSaver(path, () =>
    JSON.stringify(
      { projects: Object.fromEntries(projects), renaming: Object.fromEntries(renaming) },
      null,
      2,
    ),
  );
  const inOrder = createQueues();

  const sealOf = (project: string) => seal("home", project);
  const readHome = async (chats: string): Promise<Home | undefined> => {
    const home: unknown = await readFile(join(chats, HOME_FILE), "utf8")
      .then(JSON.parse)
      .catch(() => null);
    if (!isRecord(home) || typeof home.project !== "string") return undefined;
    return home.seal === sealOf(home.project) ? { project: home.project, inode: home.inode } : undefined;
  };

  /** The renamed folder of which this one is a copy, if it lies beside a known project. */
  async function findOriginal(home: Home, project: string, chats: string): Promise<string | undefined> {
    const parents = new Set([home.project, project, ...projects.keys()].map(dirname));
    for (const parent of parents)
      for (const name of await readdir(parent).catch(() => [])) {
        const path = join(parent, name);
        if (path === project || (await inodeOf(path)) !== home.inode) continue;
        if ((await readHome(join(path, relative(project, chats))))?.project === home.project) return path;
      }
    return undefined;
  }

  async function settle(project: string, chats: string): Promise<string | null> {
    const [home, inode] = await Promise.all([readHome(chats), inodeOf(project)]);
    const before = home?.project;
    if (home?.inode && before !== project && home.inode !== inode) {
      const original = await findOriginal(home, project, chats);
      if (original) await settle(original, join(original, relative(project, chats)));
    }
    if (before !== project || !projects.has(project)) {
      const ids = await idsIn(chats);
      /** the copied chats, each with the project that has it too */
      const copied = new Map<string, string>();
      for (const other of projects.keys()) {
        // A link in a moved folder's old place leads to the same chats, not to others.
        if (!existsSync(other) || isOldPathOf(other, project)) projects.delete(other);
        if (!projects.has(other) || other === project || ids.length === 0) continue;
        const others = new Set(await idsIn(join(other, relative(project, chats))));
        for (const id of ids) if (others.has(id)) copied.set(id, other);
      }
      const begun = renaming.get(project);
      if (copied.size > 0 || begun) {
        const from = begun?.from ?? (before && before !== project ? before : [...copied.values()][0]);
        const newIds = { ...begun?.newIds };
        for (const id of copied.keys()) newIds[id] ??= randomUUID();
        renaming.set(project, { from, newIds });
        await save();
        await giveNewIds(chats, new Map(Object.entries(newIds)), { from, to: project });
        renaming.delete(project);
      }
      const isMoved =
        before &&
        before !== project &&
        ids.length > copied.size &&
        ![...projects].some(([other, former]) => other !== project && former === before) &&
        (!existsSync(before) || isOldPathOf(before, project));
      if (isMoved) await renameIn(layoutsIn(chats), inPlaceOf(before, project));
      // A new project in a place that was left has nothing to do with the one that was there.
      for (const [other, former] of projects) if (former === project) projects.set(other, "");
      projects.set(project, isMoved ? before : "");
      await save();
    }
    if (before !== project || home?.inode !== inode)
      await replaceFile(
        join(chats, HOME_FILE),
        JSON.stringify({ project, inode, seal: sealOf(project) }),
      ).catch(ignoreMissing);
    return projects.get(project) || null;
  }

  /** All that names the old ids, and the old project's files, follows. */
  async function giveNewIds(
    chats: string,
    newIds: ReadonlyMap<string, string>,
    { from, to }: { from: string; to: string },
  ): Promise<void> {
    const moveFiles = inPlaceOf(from, to);
    const change = (text: string) => moveFiles(text).replace(ANY_UUID, (id) => newIds.get(id) ?? id);
    const renew = async ([id, newId]: [string, string]) => {
      const folder = join(chats, CHAT + id);
      if (!existsSync(folder)) return;
      links.clearChat(folder);
      const history = join(folder, HISTORY_FILE);
      const inOldFolder = inPlaceOf(folder, join(chats, CHAT + newId));
      if (existsSync(history))
        await changeHistory(new HistoryFile(history, reportDamage), (text) => inOldFolder(change(text)));
      await renameIn([join(folder, "chat.json"), ...(await recordsIn(join(folder, "records")))], change);
      await rename(folder, join(chats, CHAT + newId));
    };
    // The disk takes most of the time, and several at once share it.
    const left = [...newIds];
    while (left.length > 0) await Promise.all(left.splice(0, AT_ONCE).map(renew));
    await renameIn(layoutsIn(chats), change);
    // The list is made again from the folders.
    await rm(join(chats, INDEX_FILE), { force: true });
  }

  // One after the other, or two copies could both take the other one for the original.
  return { settle: (project, chats) => inOrder("", () => settle(project, chats)) };
}

const isOldPathOf = (path: string, project: string) => path !== project && realFolder(path) === project;

/** As text, since it can be larger than a number holds. */
const inodeOf = (path: string): Promise<string | undefined> =>
  stat(path, { bigint: true }).then(
    ({ ino }) => String(ino),
    () => undefined,
  );

const layoutsIn = (chats: string) => ["layout.json", "layout-studio.json"].map((name) => join(chats, name));

async function idsIn(chats: string): Promise<string[]> {
  const names = await readdir(chats).catch(() => []);
  return names.filter((name) => name.startsWith(CHAT)).map((name) => name.slice(CHAT.length));
}

async function recordsIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true }).catch(() => []);
  return entries.flatMap((entry) =>
    entry.isFile() && entry.name.endsWith(".json") ? [join(entry.parentPath, entry.name)] : [],
  );
}

/** Renames, in JSON, whatever lies in a folder. */
export function inPlaceOf(from: string, to: string): (text: string) => string {
  const inJson = (path: string) => JSON.stringify(path + sep).slice(1, -1);
  return (text) => text.replaceAll(inJson(from), inJson(to));
}

async function renameIn(files: string[], change: (text: string) => string): Promise<void> {
  for (const file of files) {
    const text = await readFile(file, "utf8").catch(ignoreMissing);
    const changed = text && change(text);
    if (changed && changed !== text) await replaceFile(file, changed);
  }
}
