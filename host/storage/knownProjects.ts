import { existsSync, lstatSync, readdirSync, readFileSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { dirname, join, parse, relative, sep } from "node:path";
import { hostText, isRecord } from "../../contract";
import { endsInTime } from "../async/endsInTime";
import { createSaver } from "./createSaver";
import { CHATS_FORMAT, readFormerMark } from "./formats";
import { readRecordFile } from "./readRecordFile";
import { realFolder } from "./realFolder";
import { replaceFile } from "./replaceFile";
import type { Seals } from "./seals";
import { isUsersProject } from "./usersProjects";

/** A folder that the user works on. */
export interface Project {
  /** Stays the same when the folder is renamed or moved. What the program stores for the project is kept under it. */
  readonly id: string;
  /** Where the project is now. The host changes this when the folder is renamed or moved. */
  readonly folder: string;
}

/**
 * Decides which project a folder is, even after it was renamed, moved or copied. It compares the folder's inode number,
 * and then its mark: a file in the folder that names the project.
 * - The number is that of a known project's folder: it's that project, perhaps under a new name.
 * - The mark names a project whose own folder is gone: it's that project, moved to another disk or restored from a
 *   backup.
 * - The mark names a project whose own folder still exists: it's a copy, and a new project.
 * - There is no mark: it's a new project, even if another project was there before.
 *
 * A path where no folder exists any more stands for the project that was there last.
 */
export interface KnownProjects {
  /** Finds a folder's project, or records a new one. Fails when the disk doesn't answer, or the name is reserved. */
  open(folder: string): Promise<Project>;
  /**
   * Makes `open` refuse this folder until the returned function is called. Used after a rename, while pages still
   * know the renamed project by its old path.
   */
  reserve(folder: string): () => void;
  /** The project that was opened under this path, even if its folder has another name by now. */
  at(folder: string): Project;
  get(id: string): Project;
  /** Whether the project's folder still exists, perhaps under another name. */
  isThere(project: Project): boolean;
  all(): readonly Project[];
  /** the project that is named by the mark in this folder */
  readMark(folder: string): Project | undefined;
  leaveMark(project: Project): Promise<void>;
  /** Calls the listener when a project is no longer at `folder`: it was renamed or moved, or another took its place. */
  onLeft(listener: (project: Project, folder: string) => void): void;
}

/** The project in a folder, for the command that searches chats. It has no list of projects. */
export function projectIn(path: string): Project {
  const folder = realFolder(path);
  return { id: folder, folder };
}

interface Known extends Project {
  folder: string;
  /** the folder's inode number and the time of its creation, since disks reuse inode numbers */
  number: string;
}

interface Options {
  dataDir: string;
  seals: Seals;
  reportDamage(what: string): void;
}

const MARK = join(".vantre", "chats", "home.json");
const LONGEST_WAIT_MS = 10_000;
const LOOK_AGAIN_MS = 5000;

export async function openKnownProjects(options: Options): Promise<KnownProjects> {
  const { seals, reportDamage } = options;
  const dataDir = realFolder(options.dataDir);
  const path = join(dataDir, "projects.json");
  const stored = await readRecordFile(path, reportDamage, {
    "projects?": [{ id: "string", folder: "string", number: "string" }],
  });
  /** The order counts: of several projects that were in the same folder, the last in this list was there last. */
  const projects = (stored.projects ?? []) as Known[];
  const saver = createSaver(path, () => JSON.stringify({ projects }, null, 2));
  const save = () => void saver().catch((error: Error) => reportDamage(error.message));
  /** projects by the paths under which they were opened */
  const opened = new Map<string, Known>();
  const reserved: string[] = [];
  const lookedForAt = new Map<Known, number>();
  const listeners: Parameters<KnownProjects["onLeft"]>[0][] = [];
  const tellLeft = (project: Project, folder: string) => {
    for (const listener of listeners) listener(project, folder);
  };

  // A mark has a seal, which proves that this program wrote it. A seal is only valid for its owner, mostly a project.
  // But a mark is checked before its project is known. So all marks have the same owner: the disk's root, which stays
  // the same when the data folder is moved.
  const seal = seals(parse(dataDir).root);

  function readMark(folder: string): Project | undefined {
    try {
      const mark: unknown = JSON.parse(readFileSync(join(folder, MARK), "utf8"));
      if (!isRecord(mark)) return undefined;
      if (mark.format !== CHATS_FORMAT) return readFormerMark(mark, seal, projects);
      const { id, folder: place } = mark;
      return seal.fits(mark.seal, "home", JSON.stringify([id, place]))
        ? { id: String(id), folder: String(place) }
        : undefined;
    } catch {
      return undefined;
    }
  }

  /**
   * Whether this is the project's folder. Its `number` tells that, except on disks that store no time of creation.
   * There a new folder can get the number of a deleted one, so the path or the mark has to match too.
   */
  const isSame = (project: Known, folder: string, number = numberOf(folder)) =>
    number === project.number &&
    number !== "" &&
    (!number.endsWith(" 0") || folder === project.folder || readMark(folder)?.id === project.id);

  const isAt = (project: Known) => isSame(project, project.folder);

  /** Whether the project's folder exists. If it isn't at its path, this looks for it under another name. */
  function isThere(project: Known): boolean {
    if (isAt(project)) return true;
    if (!projects.includes(project)) return false;
    if (performance.now() - (lookedForAt.get(project) ?? -LOOK_AGAIN_MS) < LOOK_AGAIN_MS) return false;
    const place = findRenamed(project);
    if (place === undefined) lookedForAt.set(project, performance.now());
    else move(project, realFolder(place), project.number);
    return place !== undefined;
  }

  /** Finds the project's folder after it, or a folder that holds it, was renamed. */
  function findRenamed(project: Known): string | undefined {
    let above = dirname(project.folder);
    while (above !== dirname(above) && !existsSync(above)) above = dirname(above);
    const [, ...rest] = relative(above, project.folder).split(sep);
    return namesIn(above)
      .map((name) => join(above, name, ...rest))
      .find((path) => isSame(project, path));
  }

  function move(project: Known, folder: string, number: string): Known {
    const before = project.folder;
    Object.assign(project, { folder, number });
    projects.push(...projects.splice(projects.indexOf(project), 1));
    save();
    if (before !== folder) tellLeft(project, before);
    return project;
  }

  function add(folder: string, number: string, id = folder): Known {
    // An earlier project in this folder may have the path as its id, even if it has moved away.
    while (projects.some((one) => one.id === id)) id += "?";
    const project = { id, folder, number };
    projects.push(project);
    save();
    return project;
  }

  function decide(folder: string): Known {
    const number = numberOf(folder);
    // Folders that the program made for itself aren't listed, since they come and go.
    if (folder.startsWith(dataDir + sep) || !isUsersProject(folder)) return { id: folder, folder, number };
    const last = projects.findLast((one) => one.folder === folder);
    if (!number) {
      const gone = last ?? opened.get(folder) ?? projects.find(({ id }) => id === folder);
      if (gone) isThere(gone);
      return gone ?? { id: folder, folder, number };
    }
    const same = projects.find((one) => isSame(one, folder, number));
    // One folder can have two paths at the same time, for example if it's mounted twice. The project then keeps the
    // path that it has.
    if (same) return isAt(same) ? same : move(same, folder, number);
    const mark = readMark(folder);
    const marked = projects.find(({ id }) => id === mark?.id);
    if (marked && !isThere(marked)) return move(marked, folder, number);
    // The project that was here last may only have been renamed; `isThere` finds that out.
    const isReplaced = last && !isThere(last);
    // The id comes from the mark if no listed project has it, since the list may have been lost.
    const project = add(folder, number, marked ? folder : mark?.id);
    if (isReplaced) tellLeft(last, folder);
    return project;
  }

  return {
    async open(given) {
      if (!(await endsInTime(stat(given), LONGEST_WAIT_MS)))
        throw new Error(hostText("projectSilent", { folder: given }));
      const folder = realFolder(given);
      const project = decide(folder);
      // Checked after `decide`: if that finds that the last project here was renamed, a listener reserves this path.
      if (reserved.includes(folder)) throw new Error(hostText("projectNameInUse", { folder }));
      for (const name of [given, project.folder]) opened.set(name, project);
      return project;
    },
    reserve(folder) {
      reserved.push(folder);
      return () => void reserved.splice(reserved.indexOf(folder), 1);
    },
    at(folder) {
      const known = opened.get(folder);
      if (known && isThere(known)) return known;
      const project = decide(realFolder(folder));
      opened.set(folder, project);
      return project;
    },
    get(id) {
      // A project's id is the path of its first folder. So a project that isn't in the list is looked for there.
      const project = projects.find((one) => one.id === id) ?? decide(id);
      isThere(project);
      return project;
    },
    isThere: (project) => isThere(project as Known),
    all: () => projects,
    readMark,
    async leaveMark({ id, folder }) {
      const own = seal.make("home", JSON.stringify([id, folder]));
      const mark = JSON.stringify({ format: CHATS_FORMAT, id, folder, seal: own });
      const path = join(folder, MARK);
      if ((await readFile(path, "utf8").catch(() => "")) === mark) return;
      await replaceFile(path, mark).catch((error: NodeJS.ErrnoException) => {
        // The project has no folder for chats yet, and gets its mark with the first chat.
        if (error.code !== "ENOENT") throw error;
      });
    },
    onLeft: (listener) => void listeners.push(listener),
  };
}

/** A folder's `number`, or "" where no folder is. It's text, since it can be too large for a JavaScript number. */
function numberOf(folder: string): string {
  try {
    const found = lstatSync(folder, { bigint: true });
    return found.isDirectory() ? `${found.ino} ${found.birthtimeNs}` : "";
  } catch {
    return "";
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
