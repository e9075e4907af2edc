import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, parse, resolve, sep } from "node:path";
import { isRecord } from "../../contract";
import { createSaver } from "./createSaver";
import { readRecordFile } from "./readRecordFile";
import { realFolder } from "./realFolder";
import { replaceFile } from "./replaceFile";
import type { Seals } from "./seals";
import { isUsersProject } from "./usersProjects";

/**
 * The one place that tells which project a folder is. A folder that was renamed or moved is still the same project,
 * and a copy is another one, as is a folder that takes the place of one that was here before. The disk tells by its
 * number for the folder; on another disk a sealed mark does, which lies beside the project's chats.
 *
 * Whatever the program keeps for a project lies under `keyOf`, and so follows it and comes into no other hands.
 * Whoever has to know the folder itself follows it with `follow`.
 */
export interface KnownProjects {
  /** for a folder that was never moved its own path */
  keyOf(folder: string): string;
  /** Where the project is now that was in this folder when it was last seen. */
  find(folder: string): string;
  /** Where the project was before, until another one is opened there: what windows keep by path still is the former's. */
  formerPath(folder: string): string | null;
  /** all folders in which the project was before */
  leftBy(folder: string): string[];
  /** where those projects are now that have left this folder since the start, whoever is there by now */
  gone(folder: string): string[];
  /** The folder that the project has left, when this text still names it and was written before. */
  leftFolderIn(folder: string, text: string): string | undefined;
  /** The user has written or allowed this text now, and so means whoever is by now in the folders that it names. */
  noteWritten(folder: string, text: string): void;
  /** all that are where they were last seen, or beside that or this folder under another name */
  folders(near: string): string[];
  /** the folder to which the chats belonged last, and whether it was this one, under whatever name */
  readMark(folder: string): { project: string; isOwn: boolean } | undefined;
  leaveMark(folder: string): Promise<void>;
  follow(follower: ProjectFollower): void;
}

/** What is kept by path belongs to one project at a time: the one that is there. */
interface ProjectFollower {
  moved?(from: string, to: string): void;
  /**
   * Another folder is in the place of a project that is nowhere to be found, and gets none of its rights. Answers
   * whether the user had set something up for that one.
   */
  replaced?(path: string, key: string): boolean;
  /** That project is there again, and the other folder had no chats yet. */
  restored?(path: string, key: string): void;
}

interface Project {
  key: string;
  path: string;
  /** the disk's number for the folder, with its time of birth: numbers are given again */
  id?: string;
  /** the folders in which it was before, the last one last */
  left?: string[];
  isOpened?: boolean;
  /** where its repository was cloned from, told apart but not told: the address may hold a password */
  origin?: string;
  /** another one is in its place, and has what is kept by path */
  isReplaced?: boolean;
  /** It took another one's place and has no chats yet. That one may be coming back there from a backup, file by file. */
  isUnsure?: boolean;
  /** the topmost folder of its disk, which may be unplugged */
  disk?: string;
  /** digests of texts that name folders which it had left before they were written */
  written?: string[];
}

interface Options {
  dataDir: string;
  seals: Seals;
  /** the projects that are known from elsewhere, for the first time that this is asked */
  recent: string[];
  /** the user had set something up for the project that was in this folder, or it's there again after all */
  tellReplaced(folder: string, isSo: boolean): void;
  reportDamage(what: string): void;
}

interface Mark {
  project: string;
  inode?: unknown;
}

const MARK = join(".vantre", "chats", "home.json");
const LARGEST_FILE = 100_000;
const LOOK_AGAIN_MS = 30_000;

export async function openKnownProjects(options: Options): Promise<KnownProjects> {
  const { seals, recent, tellReplaced, reportDamage } = options;
  const dataDir = realFolder(options.dataDir);
  const path = join(dataDir, "projects.json");
  const isNew = !existsSync(path);
  const stored = await readRecordFile(path, reportDamage, {
    "projects?": [
      {
        key: "string",
        path: "string",
        "id?": "string",
        "left?": ["string"],
        "origin?": "string",
        "disk?": "string",
        "written?": ["string"],
      },
    ],
  });
  const projects = (stored.projects ?? []) as Project[];
  const saver = createSaver(path, () => JSON.stringify({ projects }, null, 2));
  const save = () => void saver().catch((error: Error) => reportDamage(error.message));
  if (isNew) {
    // Earlier versions knew only where chats had been.
    const homes = await readRecordFile(join(dataDir, "chat-homes.json"), reportDamage, {
      "projects?": { "*": "string" },
    });
    const known = new Map(recent.map((folder) => [folder, ""]));
    for (const [folder, former] of Object.entries(homes.projects ?? {})) known.set(folder, former as string);
    for (const [folder, former] of known)
      projects.push({ key: folder, path: folder, isOpened: true, ...(former && { left: [former] }) });
    save();
  }
  const followers: ProjectFollower[] = [];
  /** since the start, for those who come later */
  const news: ((follower: ProjectFollower) => void)[] = [];
  function tell(one: (follower: ProjectFollower) => void): void {
    news.push(one);
    followers.forEach(one);
  }
  const lookedFor = new Map<Project, number>();
  /** Only these can be named by work that goes on. */
  const movedLately = new Set<Project>();
  /** left folders of which everybody was told again */
  const toldAgain = new Set<string>();

  // The data folder may be moved too. Earlier marks fit only where it was.
  const seal = seals(parse(dataDir).root, dataDir);

  function readMark(folder: string): Mark | undefined {
    try {
      const mark: unknown = JSON.parse(readOwn(folder, MARK) ?? "");
      if (!isRecord(mark) || typeof mark.project !== "string") return undefined;
      const { project, inode } = mark;
      return seal.fits(mark.seal, "home", project) ? { project, inode } : undefined;
    } catch {
      return undefined;
    }
  }

  function isAt({ path, id }: Project): boolean {
    const found = idOf(path);
    return found !== undefined && fits(id ?? found, found) && realFolder(path) === path;
  }

  /** Where the disk tells no time of birth, another folder may have got the number. */
  const isSame = ({ id, path: known }: Project, path: string, found: string | undefined) =>
    id !== undefined &&
    found !== undefined &&
    fits(id, found) &&
    (![id, found].some((one) => one.endsWith(" 0")) || readMark(path)?.project === known);

  /** It will come back with its disk, so nothing elsewhere that looks like it can be it. */
  const isAway = ({ disk }: Project) => disk !== undefined && topOfDisk(disk) !== disk;

  const ownerOf = (path: string) => projects.find((one) => one.path === path && !one.isReplaced);

  /** Whoever was here has been looked for in vain. */
  function takePlace(path: string): void {
    const before = ownerOf(path);
    if (!before) return;
    before.isReplaced = true;
    let isTold = false;
    const tellUser = () => {
      if (!isTold) tellReplaced(path, true);
      isTold = true;
    };
    tell(({ replaced }) => replaced?.(path, before.key) && tellUser());
  }

  function move(project: Project, to: string, id: string): Project {
    const { path: from, left = [], isReplaced } = project;
    const other = from !== to || isReplaced ? ownerOf(to) : undefined;
    const place = other && placesNow([other], to).get(other);
    // Two names were swapped: what is kept by path stands aside meanwhile.
    const aside = `${to}?`;
    if (place) {
      other.path = aside;
      tell(({ moved }) => moved?.(to, aside));
    } else if (other) takePlace(to);
    Object.assign(project, { path: to, id, isReplaced: undefined, disk: topOfDisk(to) });
    if (from !== to) {
      movedLately.add(project);
      project.written = undefined;
      project.left = [...left.filter((one) => one !== from && one !== to), from];
      if (!isReplaced) tell(({ moved }) => moved?.(from, to));
    } else if (isReplaced && (!other || other.isUnsure)) {
      tell(({ restored }) => restored?.(to, project.key));
      tellReplaced(to, false);
    }
    if (place) {
      move(other, place.path, place.id);
      other.left = other.left?.map((one) => (one === aside ? to : one));
    }
    save();
    return project;
  }

  /** Renamed folders lie beside known ones. */
  function placesNow(lost: Project[], near: string): Map<Project, { path: string; id: string }> {
    const places = new Map<Project, { path: string; id: string }>();
    const sought = new Set(lost.filter((one) => one.id && !isAt(one)));
    for (const parent of new Set([near, ...projects.map(({ path }) => path)].map(dirname)))
      for (const name of sought.size > 0 ? foldersIn(parent) : []) {
        const path = join(parent, name);
        const id = idOf(path);
        for (const one of sought)
          if (id && isSame(one, path, id)) {
            sought.delete(one);
            places.set(one, { path, id });
          }
      }
    return places;
  }

  function lookFor(lost: Project[], near: string): void {
    // One of them may have moved already, to make room for another.
    for (const [one, { path, id }] of placesNow(lost, near)) if (one.path !== path) move(one, path, id);
  }

  function lookAgainFor(project: Project): void {
    const { path } = project;
    // A disk may be away for long.
    if (isAt(project) || Date.now() - (lookedFor.get(project) ?? 0) < LOOK_AGAIN_MS) return;
    lookFor([project], path);
    if (project.path === path) lookedFor.set(project, Date.now());
  }

  function add(path: string, id: string, former?: string): Project {
    let key = former ?? path;
    while (projects.some((one) => one.key === key)) key += "?";
    const isUnsure = ownerOf(path) && true;
    takePlace(path);
    const project = { key, path, id, isUnsure, disk: topOfDisk(path), ...(former && { left: [former] }) };
    projects.push(project);
    save();
    if (former) tell(({ moved }) => moved?.(former, path));
    return project;
  }

  function recognise(path: string, id: string): Project {
    const here = projects.find((one) => one.path === path && one.id && fits(one.id, id));
    if (here && !here.isReplaced) return here.isUnsure ? restoredAs(here, id) : here;
    const same = here ?? projects.find((one) => isSame(one, path, id));
    // A folder can be at two places at once.
    const isElsewhere = same && !here && isAt(same);
    const owner = ownerOf(path);
    // Earlier versions knew only its path.
    if (owner && !owner.id && (!same || isElsewhere)) return move(owner, path, id);
    if (isElsewhere) return same;
    const mark = same ? undefined : readMark(path);
    // Whoever was here may only have another name now, and then this is a copy or a stranger.
    const before = projects.filter((one) => [path, mark?.project].includes(one.path));
    lookFor(before, path);
    const known = same ?? knownByFiles(path, mark, projects);
    if (known) return move(known, path, id);
    const isUnknown =
      mark &&
      !existsSync(mark.project) &&
      !projects.some((one) => [one.key, one.path].includes(mark.project));
    return add(path, id, isUnknown ? mark.project : undefined);
  }

  /** Which of these projects has come back in another folder, as its files tell. */
  function knownByFiles(path: string, mark: Mark | undefined, among: Project[]): Project | undefined {
    const wereThere = among.filter((one) => one.path === (mark?.project ?? path));
    const lastOf = (some: Project[]) => some.find((one) => !one.isReplaced) ?? some.at(-1);
    if (!mark) {
      // Deleted and cloned again.
      const gone = lastOf(wereThere);
      return gone?.origin && gone.origin === originOf(path) ? gone : undefined;
    }
    // Whoever never had chats has left no mark, though the disk may have given it a deleted folder's number.
    const withChats = wereThere.filter((one) => !one.isUnsure);
    const marked = withChats.filter((one) => one.id?.split(" ")[0] === mark.inode);
    const project = lastOf(marked) ?? lastOf(withChats);
    // On another disk, or from a backup. In its old place it is that also on a computer without the former disk.
    const isBack = project && !isAt(project) && (project.path === path || !isAway(project));
    return isBack ? project : undefined;
  }

  function restoredAs(unsure: Project, id: string): Project {
    const { path } = unsure;
    const mark = readMark(path);
    const before = projects.filter((one) => one.path === path && one !== unsure);
    const project = mark && knownByFiles(path, mark, before);
    if (!project) return unsure;
    // What was allowed meanwhile is nobody's: its key stays taken.
    Object.assign(unsure, { path: `${path}?`, id: undefined, isReplaced: true });
    return move(project, path, id);
  }

  /** Who keeps a path may have missed that its project left, when the program was killed just then. */
  function tellAgain(path: string): Project | undefined {
    const [project, ...others] = projects.filter(({ left }) => left?.includes(path));
    if (!project || project.isReplaced || others.length > 0 || idOf(path)) return undefined;
    if (!toldAgain.has(path)) tell(({ moved }) => moved?.(path, project.path));
    toldAgain.add(path);
    return project;
  }

  function projectIn(folder: string): Project | undefined {
    const path = realFolder(folder);
    // The program's own folders come and go.
    if (path.startsWith(dataDir + sep) || !isUsersProject(path)) return undefined;
    const id = idOf(path);
    return id === undefined ? ownerOf(path) : recognise(path, id);
  }

  function leftFolderIn(project: Project | undefined, text: string): string | undefined {
    if (!project?.left || project.written?.includes(digestOf(text))) return undefined;
    const others = text.replaceAll(project.path, "");
    return project.left.find((left) => realFolder(left) !== project.path && names(others, left));
  }

  return {
    keyOf: (folder) => projectIn(folder)?.key ?? realFolder(folder),
    find(folder) {
      const path = realFolder(folder);
      const before = ownerOf(path);
      if (before) lookAgainFor(before);
      projectIn(path);
      return (before ?? tellAgain(path))?.path ?? path;
    },
    formerPath(folder) {
      const former = projectIn(folder)?.left?.at(-1);
      return former && !ownerOf(former)?.isOpened ? former : null;
    },
    leftBy: (folder) => projectIn(folder)?.left ?? [],
    gone(folder) {
      const path = realFolder(folder);
      projectIn(path);
      // Nobody works yet in a copy that was never opened, though it has the same chats.
      const left = [...movedLately].filter((one) => one.isOpened && one.left?.includes(path));
      left.forEach(lookAgainFor);
      return left.filter((one) => one.path !== path && !one.isReplaced && isAt(one)).map((one) => one.path);
    },
    leftFolderIn: (folder, text) => leftFolderIn(projectIn(folder), text),
    noteWritten(folder, text) {
      const project = projectIn(folder);
      if (!project || !leftFolderIn(project, text)) return;
      project.written = [...(project.written ?? []), digestOf(text)];
      save();
    },
    folders(near) {
      lookFor(projects, near);
      return projects.filter(isAt).map(({ path }) => path);
    },
    readMark(folder) {
      const mark = readMark(folder);
      if (!mark) return undefined;
      const { project, inode } = mark;
      const own = projectIn(folder);
      // Another disk may have given a copy the same number.
      const wasHere = [folder, own?.path, ...(own?.left ?? [])].includes(project);
      const isOwn = inode ? wasHere && inode === idOf(folder)?.split(" ")[0] : project === folder;
      return { project, isOwn };
    },
    async leaveMark(folder) {
      const project = projectIn(folder);
      const before = JSON.stringify(project);
      if (project) {
        const isUnsure = project.isUnsure && !existsSync(dirname(join(folder, MARK)));
        const [origin, disk] = [originOf(folder), topOfDisk(folder)];
        Object.assign(project, { isOpened: true, isUnsure: isUnsure || undefined, origin, disk });
      }
      if (JSON.stringify(project) !== before) save();
      const inode = idOf(folder)?.split(" ")[0];
      const present = readMark(folder);
      if (present?.project === folder && present.inode === inode) return;
      const mark = JSON.stringify({ project: folder, inode, seal: seal.make("home", folder) });
      await replaceFile(join(folder, MARK), mark).catch((error: NodeJS.ErrnoException) => {
        if (error.code !== "ENOENT") throw error;
      });
    },
    follow(follower) {
      followers.push(follower);
      for (const one of news) one(follower);
    },
  };
}

function readOwn(folder: string, name: string): string | undefined {
  const file = join(folder, name);
  const found = statSync(file, { throwIfNoEntry: false });
  // A link could lead to another project's.
  if (!found?.isFile() || found.size > LARGEST_FILE || realFolder(file) !== file) return undefined;
  return readFileSync(file, "utf8");
}

function originOf(folder: string): string | undefined {
  try {
    const config = readOwn(folder, join(".git", "config"));
    const url = config?.match(/^\[remote "origin"\][^[]*?^\s*url\s*=\s*(\S+)/m)?.[1];
    return url && digestOf(url);
  } catch {
    return undefined;
  }
}

const digestOf = (text: string) => createHash("sha256").update(text).digest("hex");

function topOfDisk(folder: string): string | undefined {
  const diskOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.dev;
  const disk = diskOf(folder);
  if (disk === undefined) return undefined;
  let top = folder;
  while (dirname(top) !== top && diskOf(dirname(top)) === disk) top = dirname(top);
  return top;
}

/** As text, since the numbers can be larger than what JavaScript counts with. */
function idOf(folder: string): string | undefined {
  try {
    const { ino, birthtimeNs } = statSync(folder, { bigint: true });
    return `${ino} ${birthtimeNs}`;
  } catch {
    return undefined;
  }
}

/** A newer system may tell the time of birth where an earlier one didn't. */
function fits(one: string, other: string): boolean {
  const [[number, birth], [otherNumber, otherBirth]] = [one.split(" "), other.split(" ")];
  return number === otherNumber && (birth === otherBirth || birth === "0" || otherBirth === "0");
}

function foldersIn(parent: string): string[] {
  try {
    const entries = readdirSync(parent, { withFileTypes: true });
    return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  } catch {
    return [];
  }
}

/** Whether a text, such as a command, names this folder or something in it. */
function names(text: string, folder: string): boolean {
  const home = resolve(homedir());
  const below = folder.startsWith(home + sep) ? folder.slice(home.length) : undefined;
  const spellings = below ? [folder, `~${below}`, `$HOME${below}`, `\${HOME}${below}`] : [folder];
  return spellings.some((one) =>
    text
      .split(one)
      .slice(1)
      .some((after) => !/^[\w.-]/.test(after)),
  );
}
