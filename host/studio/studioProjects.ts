import { mkdir, readdir, realpath } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import {
  compareStudioProjects,
  MAX_PINNED_CHATS,
  type StudioProject,
  type StudioProjectPatch,
  type StudioResult,
  sanitizeProjectFolderName,
} from "../../contract";
import { followLinks, isInside } from "../files/disk/followLinks";
import { isFolder } from "../files/disk/readFile";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import type { Fields } from "../storage/shapes";

export type StudioProjects = Awaited<ReturnType<typeof openStudioProjects>>;

/** A chat's history changes many times a second; the order of projects needn't be stored as often. */
const TOUCH_STEP_MS = 30_000;

const STORED: Fields = {
  projects: [
    {
      path: "string",
      name: "string",
      description: "string",
      updatedAt: "number",
      "pinnedChats?": ["string"],
    },
  ],
  loosePins: ["string"],
};

/** The records of the studio's projects. They lie in the data folder, so no folder can claim to be one. */
export async function openStudioProjects(
  dataDir: string,
  givenRoot: string,
  known: KnownProjects,
  reportDamage: (what: string) => void,
) {
  const file = join(dataDir, "studio.json");
  const root = await followLinks(resolve(givenRoot));
  // No project gets a folder whose name begins with a dot.
  const looseRoot = join(root, ".loose");
  const stored = (await readRecordFile(file, reportDamage, STORED)) as {
    projects?: StudioProject[];
    loosePins?: string[];
    areSealed?: boolean;
  };
  let { areSealed } = stored;
  const projects = new Map((stored.projects ?? []).map((project) => [project.path, project]));
  const loose = { ...describe(looseRoot, "", ""), pinnedChats: stored.loosePins ?? [] };
  const save = createSaver(file, () =>
    JSON.stringify({ projects: [...projects.values()], loosePins: loose.pinnedChats, areSealed }, null, 2),
  );

  async function add(project: StudioProject): Promise<StudioResult> {
    projects.set(project.path, project);
    await save();
    return { ok: true, value: project };
  }

  known.follow({
    moved(from, to) {
      const project = projects.get(from);
      if (!project) return;
      projects.delete(from);
      const external = project.external || dirname(to) !== root || undefined;
      projects.set(to, { ...project, path: to, folderName: basename(to), external });
      save().catch(() => {});
    },
  });

  const get = (path: string) => projects.get(resolve(path));
  const find = (path: string): StudioProject | undefined => (resolve(path) === looseRoot ? loose : get(path));

  return {
    root,
    loose,
    get,
    /** Once, for the instructions that were written before there were seals, in folders that were made here. */
    async sealEarlier(sealOne: (path: string) => Promise<void>): Promise<void> {
      if (areSealed) return;
      for (const { path, external } of [loose, ...projects.values()])
        if (!external) await sealOne(path).catch(() => {});
      areSealed = true;
      await save().catch(() => {});
    },

    /** also knows the loose project */
    find,

    /** A project whose folder is away, on a disk that isn't plugged in perhaps, is left out but remembered. */
    async list(): Promise<StudioProject[]> {
      for (const path of [...projects.keys()]) if (!(await isFolder(path))) known.find(path);
      const all = [...projects.values()];
      const isThere = await Promise.all(all.map(({ path }) => isFolder(path)));
      return all.filter((_project, index) => isThere[index]).sort(compareStudioProjects);
    },

    async create(name: string, description: string): Promise<StudioResult> {
      const folderName = sanitizeProjectFolderName(name);
      if (!folderName) return { ok: false, code: "INVALID_NAME" };
      await mkdir(root, { recursive: true });
      if ((await readdir(root)).some((taken) => taken.toLowerCase() === folderName.toLowerCase()))
        return { ok: false, code: "NAME_TAKEN" };
      const path = join(root, folderName);
      await mkdir(path);
      return add({ ...describe(path, name, description), madeAt: Date.now() });
    },

    async adopt(folder: string, name = "", description = ""): Promise<StudioResult> {
      const path = await realpath(folder).catch(() => null);
      if (!path || !(await isFolder(path))) return { ok: false, code: "NOT_A_FOLDER" };
      // It may be one whose folder has another name now.
      known.keyOf(path);
      if (projects.has(path)) return { ok: false, code: "ALREADY_ADDED" };
      const kept = await Promise.all([homedir(), looseRoot, dataDir].map(followLinks));
      if (dirname(path) === path || kept.some((one) => one === path || isInside(one, path)))
        return { ok: false, code: "OUTSIDE_ROOT" };
      return add({ ...describe(path, name, description), external: true });
    },

    async patch(path: string, patch: StudioProjectPatch): Promise<boolean> {
      const project = find(path);
      const { name, description, pinned, archivedAt, pinnedChats } = patch;
      if (!project || !isSound(patch)) return false;
      if (project === loose && Object.keys(patch).some((key) => key !== "pinnedChats")) return false;
      if (pinnedChats) project.pinnedChats = pinnedChats;
      if (name?.trim()) project.name = name.trim();
      if (description !== undefined) project.description = description;
      if (pinned !== undefined) project.pinned = pinned;
      if (archivedAt !== undefined) project.archivedAt = archivedAt ?? undefined;
      if (name !== undefined || description !== undefined) project.updatedAt = Date.now();
      await save();
      return true;
    },

    touch(path: string): void {
      const project = get(path);
      if (!project) return;
      const step = (time: number) => Math.floor(time / TOUCH_STEP_MS);
      const before = project.updatedAt;
      project.updatedAt = Date.now();
      if (step(before) !== step(project.updatedAt)) save().catch(() => {});
    },

    forget(path: string): Promise<void> {
      projects.delete(path);
      return save();
    },
  };
}

/** What is stored here is drawn in every window, at every start. */
const isSound = ({
  name = "",
  description = "",
  pinned = false,
  archivedAt,
  pinnedChats = [],
}: StudioProjectPatch) =>
  Array.isArray(pinnedChats) &&
  pinnedChats.length <= MAX_PINNED_CHATS &&
  [name, description, ...pinnedChats].every((text) => typeof text === "string") &&
  typeof pinned === "boolean" &&
  Number.isFinite(archivedAt ?? 0);

const describe = (path: string, name: string, description: string): StudioProject => ({
  path,
  name: name.trim() || basename(path),
  description: typeof description === "string" ? description : "",
  folderName: basename(path),
  pinned: false,
  updatedAt: Date.now(),
});
