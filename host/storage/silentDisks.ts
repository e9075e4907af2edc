import { ChildProcess, type SpawnOptions } from "node:child_process";
import fs from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { basename, delimiter, dirname, isAbsolute, join, resolve } from "node:path";
import { getEnvironmentData, isMainThread, setEnvironmentData } from "node:worker_threads";
import { hostText } from "../../contract/hostTexts";
import { isInside } from "../files/disk/followLinks";
import { createTurns, TouchedDisk } from "./touchDisk";

/**
 * A disk across a network, or one that another program serves, can fall silent. Whoever touches it then waits until
 * it's back: the host's loop, and with it all projects, or one of the few threads that read files for everybody.
 *
 * So a thread of the disk's own touches it first, whichever code wants to. While that one waits, all calls on the
 * disk fail at once. What had begun waits on, and leaves threads to the other disks.
 *
 * `needed` is the folder without whose disk this thread can do nothing anyway: its project, or else the data folder,
 * which threads know from the host.
 */
export function guardAgainstSilentDisks(needed = guardedDataDir(), given: Partial<Mounts> = {}): void {
  setEnvironmentData(DATA_DIR, needed);
  const { placesOf, isAnySilent } = createPlaces(needed, { read: readMounts, ...given });
  const inTurn = createTurns(MOST_CALLS);
  const calls = fs as unknown as Record<string, Call>;
  const later = fs.promises as unknown as Record<string, Call<Promise<unknown>>>;

  const findSilent = (call: string, ...args: unknown[]) =>
    placesOf(call, args).find(({ disk, path }) => !disk.answersNow(path, REMEMBERED.test(call)));
  const expectAnswer = (call: string, ...args: unknown[]) => {
    const place = findSilent(call, ...args);
    if (place) throw silenceOf(place);
  };
  for (const name of [...CALLS.map((one) => `${one}Sync`), "rmSync", "watch"]) {
    const original = calls[name];
    calls[name] = (...args) => {
      expectAnswer(name, ...args);
      return original(...args);
    };
  }
  const { existsSync, realpathSync } = fs;
  const { native } = realpathSync;
  // "No" would be taken for the truth, and a right or a deletion may hang on that.
  fs.existsSync = (path) => {
    expectAnswer("stat", path);
    return existsSync(path);
  };
  realpathSync.native = ((path: string, ...rest: []) => {
    expectAnswer("stat", path);
    return native(path, ...rest);
  }) as typeof native;

  for (const name of [...CALLS, "realpath"]) {
    const original = later[name];
    later[name] = (...args) => {
      const places = placesOf(name, args);
      return places.length ? callLater(places, () => original(...args)) : original(...args);
    };
  }
  for (const name of WITH_CALLBACK) {
    const original = calls[name];
    calls[name] = (...args) => {
      const places = placesOf(name, args);
      if (!places.length) return original(...args);
      const tell = args.pop() as Call;
      const call = (end: Call) =>
        original(...args, (...answer: unknown[]) => {
          end();
          tell(...answer);
        });
      callLater(places, () => new Promise(call)).catch(tell);
    };
  }
  async function callLater(places: Place[], call: () => Promise<unknown>): Promise<unknown> {
    for (const place of places) if (!(await place.disk.answers(place.path))) throw silenceOf(place);
    const [{ disk }] = places;
    const begin = <Result>(one: () => Promise<Result>) => disk.inTurn(() => inTurn(one));
    const result = await begin(call);
    const file = result as Record<string, Call<Promise<unknown>>> | undefined;
    if (typeof file?.datasync === "function")
      for (const name of OF_OPEN_FILES) {
        const original = file[name].bind(file);
        file[name] = (...args) => begin(() => original(...args));
      }
    return result;
  }

  // The host waits until the program was found and is in its folder.
  const { spawn } = ChildProcess.prototype as unknown as { spawn: Call };
  Object.assign(ChildProcess.prototype, {
    spawn(this: ChildProcess, options: SpawnOptions & { envPairs?: string[] }) {
      expectAnswer("spawn", options.cwd);
      const envPairs = options.envPairs?.map((pair) => {
        if (!pair.startsWith("PATH=")) return pair;
        const folders = pair.slice(5).split(delimiter);
        return `PATH=${folders.filter((folder) => !findSilent("spawn", folder)).join(delimiter)}`;
      });
      return spawn.call(this, { ...options, envPairs });
    },
  });
  syncBuiltinESMExports();

  // A thread that waits for a disk can't be ended, and the process would wait for that thread.
  const { reallyExit } = process as unknown as { reallyExit: Call };
  Object.assign(process, {
    reallyExit(code: number) {
      if (isMainThread && isAnySilent()) process.kill(process.pid, "SIGKILL");
      reallyExit.call(process, code);
    },
  });
}

/** For a process that the host starts: its threads know it by themselves. */
export const guardedDataDir = () => String(getEnvironmentData(DATA_DIR) ?? "");

type Call<Result = unknown> = (...args: unknown[]) => Result;

interface Place {
  disk: TouchedDisk;
  path: string;
}

interface Mount {
  top: string;
  disk?: TouchedDisk;
}

interface Mounts {
  /** as Linux lists them */
  read(): string;
  /** the program of the threads that touch them */
  touch?: string;
}

const DATA_DIR = "vantre-data-dir";
/** Not what every desktop or container has mounted, or each of them would follow all links before a call. */
const CAN_FALL_SILENT =
  /^(nfs\d?|cifs|smb\w*|ceph|afs|autofs|lustre|fuse(\.(?!(lxcfs|portal|snapfuse|squashfuse)$).+)?)$/;
/** Nor these, as long as no call names a path in them. */
const MOSTLY_UNUSED = /^(autofs|fuse\.gvfsd-fuse)$/;
const LOOK_AGAIN_MS = 2000;
/** There are four threads for all. */
const MOST_CALLS = 3;

/** Not "cp" and "rm": they call others of these, and would wait for themselves. */
const CALLS =
  `access appendFile chmod copyFile link lstat mkdir mkdtemp open opendir readdir readFile readlink rename
  rmdir stat statfs symlink truncate unlink utimes writeFile`.split(/\s+/);
/** Node's own "rm" begins very many of these at once, and packages open files so. */
const WITH_CALLBACK = "chmod lstat open readdir rmdir stat unlink".split(" ");
const OF_OPEN_FILES =
  "appendFile close datasync read readFile stat sync truncate write writeFile writev".split(" ");
/** What the system has just read for the disk's thread, it tells these without asking the disk again. */
const REMEMBERED = /^(access|l?stat|readlink|watch)/;
/** These take a link for what it is, wherever it leads. */
const OF_LINKS = /^(link|lstat|readlink|rename|rm|symlink|unlink)/;
const pathsOf = (call: string, args: unknown[]) =>
  call.startsWith("symlink") ? [args[1]] : args.slice(0, /^(copyFile|link|rename)/.test(call) ? 2 : 1);

const readMounts = () =>
  process.platform === "linux" ? fs.readFileSync("/proc/self/mountinfo", "utf8") : "";

const NONE: Place[] = [];

const silenceOf = ({ disk, path }: Place) =>
  Object.assign(new Error(hostText("diskSilent", { folder: disk.top })), { code: "ETIMEDOUT", path });

/** Finds the disk that can fall silent among what a call is given. */
function createPlaces(needed: string, { read, touch }: Mounts) {
  const { lstatSync, readlinkSync } = fs;
  let listed = "";
  const ways = new Map<string, string>();
  let lookedAt = Number.NEGATIVE_INFINITY;
  /** by the system's number and the folder, of which each may come to another one */
  let mounts = new Map<string, Mount>();
  let unused = new Map<string, Mount>();

  function look(): void {
    lookedAt = performance.now();
    ways.clear();
    const list = read();
    if (list === listed) return;
    listed = list;
    const before = mounts;
    mounts = new Map();
    unused = new Map();
    for (const fields of list.split("\n").map((line) => line.split(" "))) {
      const kind = fields[fields.indexOf("-") + 1];
      if (!CAN_FALL_SILENT.test(kind)) continue;
      const [number, , , , shown] = fields;
      const id = `${number} ${shown}`;
      const top = shown.replace(/\\(\d{3})/g, (_, code) => String.fromCharCode(parseInt(code, 8)));
      // Linux itself has one below "/proc".
      if (isInside(needed, top) || isInside(top, "/proc")) continue;
      const known = before.get(id);
      (known || !MOSTLY_UNUSED.test(kind) ? mounts : unused).set(id, known ?? { top });
    }
    for (const [id, { disk }] of before) if (!mounts.has(id)) disk?.forget();
  }

  function diskOf(path: string): TouchedDisk | undefined {
    let found: Mount | undefined;
    for (const mount of mounts.values())
      if (isInside(path, mount.top) && mount.top.length > (found?.top.length ?? 0)) found = mount;
    if (found) found.disk ??= new TouchedDisk(found.top, touch);
    return found?.disk;
  }

  /** A link on another disk may lead there. */
  function followLinks(path: string): string {
    const known = ways.get(path);
    if (known !== undefined) return known;
    const folder = dirname(path);
    const place = folder === path ? path : join(followLinks(folder), basename(path));
    // A link that leads to itself ends here.
    ways.set(path, place);
    const target = !diskOf(place) && targetOf(place);
    if (target) ways.set(path, followLinks(resolve(dirname(place), target)));
    return ways.get(path) ?? place;
  }

  function targetOf(path: string): string | undefined {
    try {
      return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : undefined;
    } catch {
      // The call itself will fail.
      return undefined;
    }
  }

  function placesOf(call: string, args: unknown[]): Place[] {
    if (performance.now() - lookedAt > LOOK_AGAIN_MS) look();
    if (mounts.size === 0 && unused.size === 0) return NONE;
    const paths = pathsOf(call, args);
    for (const [id, mount] of unused)
      if (paths.some((path) => isInside(String(path), mount.top)) && unused.delete(id)) mounts.set(id, mount);
    if (mounts.size === 0) return NONE;
    return paths.flatMap((one) => {
      // Node's own "rm" names what it removes in bytes.
      const named = String(one);
      if (!isAbsolute(named)) return NONE;
      const whole = resolve(named);
      const path = OF_LINKS.test(call)
        ? join(followLinks(dirname(whole)), basename(whole))
        : followLinks(whole);
      const disk = diskOf(path);
      return disk ? { disk, path } : NONE;
    });
  }

  /** Also one that only another thread has touched. */
  const isAnySilent = () =>
    [...mounts.values()].some(({ top }) => diskOf(top)?.answersNow(top, false) === false);

  return { placesOf, isAnySilent };
}
