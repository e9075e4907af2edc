import { mkdir, readdir } from "node:fs/promises";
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
import { followLinks, isInside } from "../disk/followLinks";
import { isFolder } from "../disk/readFile";
import { createSaver } from "../storage/createSaver";
import type { KnownProjects, Project } from "../storage/knownProjects";
import { readRecordFile } from "../storage/readRecordFile";
import type { Fields } from "../storage/shapes";

export type StudioProjects = Awaited<ReturnType<typeof openStudioProjects>>;

/** A project's last use is saved at most once in this time, since chats change many times a second. */
const TOUCH_STEP_MS = 30_000;

const STORED: Fields = {
  projects: [
    {
      projectId: "string",
      path: "string",
      name: "string",
      description: "string",
      updatedAt: "number",
      "pinnedChats?": ["string"],
    },
  ],
  loosePins: ["string"],
};

/**
 * The studio is a second layout of Vantre's window, for work that isn't code. Only the folders that are recorded here
 * are its projects. The records are kept in the data folder, so that no folder can declare itself a project.
 */
export async function openStudioProjects(
  dataDir: string,
  givenRoot: string,
  known: Pick<KnownProjects, "open" | "get" | "look">,
  reportDamage: (what: string) => void,
) {
  const file = join(dataDir, "studio.json");
  const root = await followLinks(resolve(givenRoot));
  // The folder for chats that belong to no project. No project can have this name, since it begins with a dot.
  const looseRoot = join(root, ".loose");
  const stored = (await readRecordFile(file, reportDamage, STORED)) as {
    projects?: (StudioProject & { projectId: string })[];
    loosePins?: string[];
  };
  /** The key is the project's id. */
  const projects = new Map<string, StudioProject>(
    (stored.projects ?? []).map(({ projectId, ...project }) => [projectId, project]),
  );
  const loose = { ...describe(looseRoot, "", ""), pinnedChats: stored.loosePins ?? [] };
  const save = createSaver(file, () => {
    const stored = [...projects].map(([projectId, project]) => ({ projectId, ...project }));
    return JSON.stringify({ projects: stored, loosePins: loose.pinnedChats }, null, 2);
  });

  async function add({ id }: Project, project: StudioProject): Promise<StudioResult> {
    projects.set(id, project);
    await save();
    return { ok: true, value: project };
  }

  /** Updates a record with the current path of its project's folder, which may have been renamed. */
  function withFolder({ folder: path }: Project, record: StudioProject): StudioProject {
    const external = record.external || dirname(path) !== root || undefined;
    return Object.assign(record, { path, folderName: basename(path), external });
  }

  const get = (project: Project) => {
    const record = projects.get(project.id);
    return record && withFolder(project, record);
  };
  const find = (project: Project): StudioProject | undefined =>
    project.folder === looseRoot ? loose : get(project);

  return {
    root,
    loose,
    get,
    /** like `get`, but also finds `loose`, the record for chats without a project */
    find,

    /** Projects whose folder is missing, for example on an unplugged disk, are left out but remembered. */
    async list(): Promise<StudioProject[]> {
      const there = [...projects].map(async ([id, record]) => {
        const project = known.get(id);
        return (await known.look(project)) === false ? [] : withFolder(project, record);
      });
      return (await Promise.all(there)).flat().sort(compareStudioProjects);
    },

    async create(name: string, description: string): Promise<StudioResult> {
      const folderName = sanitizeProjectFolderName(name);
      if (!folderName) return { ok: false, code: "INVALID_NAME" };
      await mkdir(root, { recursive: true });
      if ((await readdir(root)).some((taken) => taken.toLowerCase() === folderName.toLowerCase()))
        return { ok: false, code: "NAME_TAKEN" };
      const path = join(root, folderName);
      await mkdir(path);
      return add(await known.open(path), { ...describe(path, name, description), madeAt: Date.now() });
    },

    async adopt(folder: string, name = "", description = ""): Promise<StudioResult> {
      if (!(await isFolder(folder))) return { ok: false, code: "NOT_A_FOLDER" };
      const project = await known.open(folder);
      const { folder: path } = project;
      if (projects.has(project.id)) return { ok: false, code: "ALREADY_ADDED" };
      const kept = await Promise.all([homedir(), looseRoot, dataDir].map(followLinks));
      if (dirname(path) === path || kept.some((one) => one === path || isInside(one, path)))
        return { ok: false, code: "OUTSIDE_ROOT" };
      return add(project, { ...describe(path, name, description), external: true });
    },

    async patch(which: Project, patch: StudioProjectPatch): Promise<boolean> {
      const project = find(which);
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

    touch(which: Project): void {
      const project = get(which);
      if (!project) return;
      const step = (time: number) => Math.floor(time / TOUCH_STEP_MS);
      const before = project.updatedAt;
      project.updatedAt = Date.now();
      if (step(before) !== step(project.updatedAt)) save().catch(() => {});
    },

    forget({ id }: Project): Promise<void> {
      projects.delete(id);
      return save();
    },
  };
}

/** Checks the types in a patch. A wrong type, once stored, would break every window at its start. */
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
