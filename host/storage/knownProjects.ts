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

export interface Project {
  /** stays the same when the folder is renamed or moved, so stored data refers to it */
  readonly id: string;
  /** where the project is now; the host changes this when the folder is renamed or moved */
  readonly folder: string;
}

/**
 * Knows all projects that were opened on this computer. It recognizes a project's folder by its inode number and its
 * `MARK` file, even after the folder was renamed or moved.
 */
export interface KnownProjects {
  /** Finds a folder's project, or records a new one. Fails when the disk doesn't answer, or the name is reserved. */
  open(folder: string): Promise<Project>;
  /**
   * After a project's folder was renamed, pages may still use the old path. This makes `open` refuse a new project at
   * that path until the returned function is called.
   */
  reserve(folder: string): () => void;
  /** The project that was opened under this path, even if its folder has another name by now. */
  at(folder: string): Project;
  get(id: string): Project;
  /** Whether the project's folder still exists, perhaps under another name. */
  isThere(project: Project): boolean;
  all(): readonly Project[];
  /** the project that the `MARK` file in this folder names */
  readMark(folder: string): Project | undefined;
  leaveMark(project: Project): Promise<void>;
  /** calls the listener when a project is no longer in `folder` */
  onLeft(listener: (project: Project, folder: string) => void): void;
}

/**
 * Returns the project in a folder. Only the command that searches chats uses this, since it runs without the list of
 * projects.
 */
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

/** the "mark" of a project: a file in its folder that holds the project's id */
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
  /** Of several projects that were in the same folder, the last in this list was there last. */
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

  // A seal proves that this program wrote a mark. Other seals are made for the folder of a project, but a mark is
  // checked before its project is known. So this seal is made for the root folder of the disk.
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
   * Whether this is the project's folder. On a disk that stores no times of creation, a new folder can have the number
   * of a deleted one. So there the path or the mark must match too.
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

  /** Finds the project's folder if it was renamed, or if a folder above it was. */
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
    // A new project's id is the path of its folder. An earlier project may have the same id, even if it has moved away.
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
    // A folder that is mounted twice has two paths. The project then keeps its path.
    if (same) return isAt(same) ? same : move(same, folder, number);
    const mark = readMark(folder);
    const marked = projects.find(({ id }) => id === mark?.id);
    // The folder was moved to another disk or restored from a backup.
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
      // Checked after `decide`, which can notice a renaming. A listener then reserves the old path.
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
      // A project's id is the path of its first folder, so a project that isn't listed is looked for there.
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

/** Returns a folder's inode number and time of creation, or "" if no folder is there. */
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
