import { existsSync, lstatSync, readdirSync, readFileSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { dirname, join, parse, relative, sep } from "node:path";
import { hostText, isRecord } from "../../contract";
import { endsInTime } from "../async/endsInTime";
import { answers, LONGEST_WAIT_MS } from "./answers";
import { createSaver } from "./createSaver";
import { CHATS_FORMAT, readFormerMark } from "./formats";
import { ignoreMissing } from "./ignoreMissing";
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
 * Knows all projects that were opened on this computer. A project is a folder in which the user works.
 *
 * The user may rename, move or copy such a folder at any time. A renamed folder is recognized by its inode number,
 * which stays the same. A folder that was moved to another disk gets a new number. It's recognized by its "mark", which
 * is a file in the folder with the project's id. A copied folder contains the mark too, but becomes a new project.
 */
export interface KnownProjects {
  /**
   * Returns the project in this folder. A folder that was never opened before becomes a new project. Throws if the disk
   * doesn't answer, or if the path is reserved.
   */
  open(folder: string): Promise<Project>;
  /**
   * Makes `open` refuse a new project at this path until the returned function is called. This is needed after a
   * project's folder was renamed, since open windows of Vantre may still send the old path.
   */
  reserve(folder: string): () => void;
  /** The project that was opened under this path, even if its folder has another name by now. */
  at(folder: string): Project;
  /** Returns the project with this id. The project's folder may have been renamed meanwhile, which isn't checked. */
  get(id: string): Project;
  /** Whether the project's folder still exists, perhaps under another name, which is noted in `project.folder`. */
  isThere(project: Project): boolean;
  /**
   * Like `isThere`, for projects that the user may not have open. If such a project lies on a network drive that
   * doesn't answer, `isThere` would block the whole program. This returns undefined instead.
   */
  look(project: Project): Promise<boolean | undefined>;
  all(): readonly Project[];
  /**
   * Reads the mark in this folder. Returns the project's id, and the folder in which the project was when the mark was
   * written.
   */
  readMark(folder: string): Project | undefined;
  leaveMark(project: Project): Promise<void>;
  /**
   * The listener is called when a project is no longer in `folder`: the folder was renamed or moved, or another project
   * has taken its place.
   */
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
  /**
   * The folder's inode number and the time of its creation. The number alone isn't enough, since a disk gives the
   * number of a deleted folder to a new one.
   */
  number: string;
}

interface Options {
  dataDir: string;
  seals: Seals;
  reportDamage(what: string): void;
}

const MARK = join(".vantre", "chats", "home.json");
/** If a project's folder can't be found, it's searched for again after this time at the earliest. */
const LOOK_AGAIN_MS = 5000;

export async function openKnownProjects(options: Options): Promise<KnownProjects> {
  const { seals, reportDamage } = options;
  const dataDir = realFolder(options.dataDir);
  const path = join(dataDir, "projects.json");
  const stored = await readRecordFile(path, reportDamage, {
    "projects?": [{ id: "string", folder: "string", number: "string" }],
  });
  /**
   * All known projects. A folder can have held different projects one after another. The most recent of them comes
   * latest in this list.
   */
  const projects = (stored.projects ?? []) as Known[];
  const saver = createSaver(path, () => JSON.stringify({ projects }, null, 2));
  const save = () => void saver().catch((error: Error) => reportDamage(error.message));
  /**
   * The projects that were opened since the program's start. The key is the path that was used then, which may be
   * outdated by now.
   */
  const opened = new Map<string, Known>();
  const reserved: string[] = [];
  const lookedForAt = new Map<Known, number>();
  const listeners: Parameters<KnownProjects["onLeft"]>[0][] = [];
  const tellLeft = (project: Project, folder: string) => {
    for (const listener of listeners) listener(project, folder);
  };

  // A seal proves that Vantre itself has written a mark. Other seals are made for one project, but a mark is read
  // before the project is known. So its seal is made for the root folder of the disk.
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
   * Whether the project is in this folder, judged by the folder's number. Some disks store no time of creation, so that
   * a new folder can have the same number as a deleted one. There, the path or the mark must match too.
   */
  const isSame = (project: Known, folder: string, number = numberOf(folder)) =>
    number === project.number &&
    number !== "" &&
    (!number.endsWith(" 0") || folder === project.folder || readMark(folder)?.id === project.id);

  const isAt = (project: Known) => isSame(project, project.folder);

  function isThere(project: Known): boolean {
    if (isAt(project)) return true;
    if (!projects.includes(project)) return false;
    if (performance.now() - (lookedForAt.get(project) ?? -LOOK_AGAIN_MS) < LOOK_AGAIN_MS) return false;
    const place = findRenamed(project);
    if (place === undefined) lookedForAt.set(project, performance.now());
    else move(project, realFolder(place), project.number);
    return place !== undefined;
  }

  /** Finds the project's folder if the folder itself or a folder above it was renamed. */
  function findRenamed(project: Known): string | undefined {
    let above = dirname(project.folder);
    while (above !== dirname(above) && !existsSync(above)) above = dirname(above);
    const [, ...rest] = relative(above, project.folder).split(sep);
    return namesIn(above)
      .map((name) => join(above, name, ...rest))
      .find((path) => isSame(project, path));
  }

  /**
   * Notes that the project is in this folder now. It goes to the end of the list, since it's the most recent project
   * there.
   */
  function move(project: Known, folder: string, number: string): Known {
    const before = project.folder;
    Object.assign(project, { folder, number });
    projects.push(...projects.splice(projects.indexOf(project), 1));
    save();
    if (before !== folder) tellLeft(project, before);
    return project;
  }

  function add(folder: string, number: string, id = folder): Known {
    // A new project's id is the path of its folder. If an earlier project already has this id, "?" is added.
    while (projects.some((one) => one.id === id)) id += "?";
    const project = { id, folder, number };
    projects.push(project);
    save();
    return project;
  }

  /** Finds out which project is in this folder. If it's none of the known projects, this adds a new one. */
  function decide(folder: string): Known {
    const number = numberOf(folder);
    // Folders that the program made for itself aren't listed, since they come and go.
    if (folder.startsWith(dataDir + sep) || !isUsersProject(folder)) return { id: folder, folder, number };
    // The most recent project in this folder, as far as the list tells.
    const last = projects.findLast((one) => one.folder === folder);
    // No folder is at this path now. The project that was here may have been renamed, which `isThere` finds out.
    if (!number) {
      const gone = last ?? opened.get(folder) ?? projects.find(({ id }) => id === folder);
      if (gone) isThere(gone);
      return gone ?? { id: folder, folder, number };
    }
    const same = projects.find((one) => isSame(one, folder, number));
    // The folder belongs to a known project. It was renamed, unless it's still at the old path too. That can happen if
    // a disk is mounted twice.
    if (same) return isAt(same) ? same : move(same, folder, number);
    const mark = readMark(folder);
    const marked = projects.find(({ id }) => id === mark?.id);
    // The mark names a project whose folder no longer exists. So this is its folder, which was moved to another disk or
    // restored from a backup.
    if (marked && !isThere(marked)) return move(marked, folder, number);
    // Another project was here before. If it was only renamed, `isThere` finds it and informs the listeners. Otherwise
    // they are informed below.
    const isReplaced = last && !isThere(last);
    // If the mark names a known project, this folder is a copy of it and gets a new id. If the mark names an unknown
    // project, the list of projects may have been lost. Then the folder keeps the id in the mark.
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
      // This is checked after `decide`. If `decide` finds out that a project was renamed, it informs the listeners of
      // `onLeft`, and one of them reserves the old path.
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
      return projects.find((one) => one.id === id) ?? decide(id);
    },
    isThere: (project) => isThere(project as Known),
    look: async (project) => ((await answers(project.folder)) ? isThere(project as Known) : undefined),
    all: () => projects,
    readMark,
    async leaveMark({ id, folder }) {
      const own = seal.make("home", JSON.stringify([id, folder]));
      const mark = JSON.stringify({ format: CHATS_FORMAT, id, folder, seal: own });
      const path = join(folder, MARK);
      if ((await readFile(path, "utf8").catch(() => "")) === mark) return;
      // The mark lies in the project's folder for chats. If there is none yet, the mark is written later, with the
      // first chat.
      await replaceFile(path, mark).catch(ignoreMissing);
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
