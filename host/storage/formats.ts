import { createHash } from "node:crypto";
import { lstat, readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../contract";
import type { Project } from "./knownProjects";
import { rename } from "./rename";
import { replaceFile } from "./replaceFile";
import type { Seal } from "./seals";

/** The version of the data folder. If new code can't read the old form, raise the number and add a step below. */
const DATA_FORMAT = 3;
/** the version of the chats in a project's folder */
export const CHATS_FORMAT = 2;

/** Each step converts the data folder to the next version. An interrupted step runs again. */
const STEPS: Record<number, (dataDir: string) => Promise<void>> = {
  1: nameProjectsById,
  // Nothing to do: `HistoryFile` reads the old form of a chat's history too.
  2: async () => {},
};

/** Converts an older data folder to the present format. Call this before anything else reads the folder. */
export async function bringUpToDate(dataDir: string): Promise<void> {
  const stored = await readRecord(join(dataDir, "format.json"));
  let format = Number(stored.format ?? 1);
  if (format > DATA_FORMAT) throw new Error("A newer version of Vantre has worked with this data folder.");
  if (format === DATA_FORMAT) return;
  for (; format < DATA_FORMAT; format++) await STEPS[format](dataDir);
  await replaceFile(join(dataDir, "format.json"), JSON.stringify({ format }));
}

/** A damaged file counts as empty here. The user is told when the file is opened for use. */
async function readRecord(path: string): Promise<Record<string, unknown>> {
  const text = await readFile(path, "utf8").catch(() => "{}");
  try {
    const stored = JSON.parse(text);
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}

interface FormerProject {
  /** the project's id */
  key: string;
  path: string;
  /** the folder's inode number and the time of its creation */
  id?: string;
  isReplaced?: boolean;
}

/** Earlier, stored records named a project only by its folder. This adds the project's id to them. */
async function nameProjectsById(dataDir: string): Promise<void> {
  const list = join(dataDir, "projects.json");
  const former = ((await readRecord(list)).projects ?? []) as FormerProject[];
  const idOf = (folder: unknown) =>
    former.find(({ path, isReplaced }) => path === folder && !isReplaced)?.key ?? folder;
  const change = async (name: string, edit: (stored: Record<string, unknown>) => object) => {
    const stored = await readRecord(join(dataDir, name));
    const changed = Object.keys(stored).length > 0 && JSON.stringify({ ...stored, ...edit(stored) }, null, 2);
    if (changed) await replaceFile(join(dataDir, name), changed);
  };
  const named = (records: unknown, folderOf: (record: Record<string, unknown>) => unknown) =>
    (Array.isArray(records) ? records : []).map((one) => ({ projectId: idOf(folderOf(one)), ...one }));

  await change("windows.json", ({ projects, windows, lastClosed }) => ({
    projects: undefined,
    windows:
      windows ?? Object.fromEntries(Object.entries(projects ?? {}).map(([id, folder]) => [id, idOf(folder)])),
    lastClosed: windows ? lastClosed : idOf(lastClosed),
  }));
  await change(join("routines", "routines.json"), ({ routines, worktrees }) => ({
    routines: named(routines, ({ routine }) => (routine as Record<string, unknown>).target_project),
    worktrees: named(worktrees, ({ project }) => project),
  }));
  await change("studio.json", ({ projects }) => ({ projects: named(projects, ({ path }) => path) }));
  for (const run of await readdir(join(dataDir, "benchmarks", "runs")).catch(() => []))
    await change(join("benchmarks", "runs", run, "run.json"), ({ project }) => ({
      projectId: idOf(project),
    }));
  if (!former.some(({ key }) => key)) return;
  const nameOf = (project: string) => createHash("sha256").update(project).digest("hex").slice(0, 32);
  for (const { key, path, isReplaced } of former)
    if (key !== path && !isReplaced) {
      const [from, to] = [path, key].map((one) => join(dataDir, "unsaved-files", nameOf(one)));
      await rename(from, to).catch(() => {});
    }
  const numberOf = async (path: string) => {
    const found = await lstat(path, { bigint: true }).catch(() => null);
    return found ? `${found.ino} ${found.birthtimeNs}` : "";
  };
  // If several projects were in the same folder one after another, the stored list must end with the present one. So
  // the replaced projects come first.
  const inOrder = former.sort((a, b) => Number(b.isReplaced ?? false) - Number(a.isReplaced ?? false));
  const projects = inOrder.map(async ({ key, path, id }) => ({
    id: key,
    folder: path,
    number: id ?? (await numberOf(path)),
  }));
  await replaceFile(list, JSON.stringify({ projects: await Promise.all(projects) }, null, 2));
}

/**
 * Each project's folder has a file `home.json` that tells which project it is. Older versions wrote the folder's path
 * and inode number there instead of the project's id. This finds the project of such an old file.
 */
export function readFormerMark(
  { project, inode, seal: own }: Record<string, unknown>,
  seal: Seal,
  projects: readonly (Project & { number: string })[],
): Project | undefined {
  if (typeof project !== "string" || !seal.fits(own, "home", project)) return undefined;
  const there = projects.filter(({ folder }) => folder === project);
  const meant = there.findLast(({ number }) => number.split(" ")[0] === inode) ?? there.at(-1);
  return { id: meant?.id ?? project, folder: project };
}
