import { stat } from "node:fs/promises";
import { join } from "node:path";
import { letOthersRun } from "../../async/createPause";
import { startPatiently, unguard } from "../processGuard";
import { signalGroup } from "../signalGroup";
import { userEnvironment } from "../userEnvironment";
import { GitFailure } from "./GitFailure";
import { harmlessArguments, LIST_SETTINGS, parseSettings, type Setting } from "./harmlessArguments";
import { shareRuns } from "./shareRuns";
import { stopSignal } from "./stoppable";

/**
 * "asked" means that the user requested or allowed the command. For an "unasked" command, git gets arguments that keep
 * it from starting any program named in the repository's settings.
 */
export type GitReason = "asked" | "unasked";

export interface GitCall {
  input?: string;
  /**
   * Before an "unasked" command, git's settings are read, to find the programs that it mustn't start. They are read
   * from this folder, or else from the folder in which git runs.
   */
  settingsOf?: string;
  /** exit codes besides 0 that count as success */
  accepts?: number[];
  limitMs?: number;
  mostBytes?: number;
  /** makes a text of the output; without it, the output is read as UTF-8 */
  decode?: (output: Buffer) => string;
  /** gets the output as it arrives, whatever its size; the returned text is then empty */
  take?: (output: Buffer) => void;
  env?: Record<string, string>;
}

/**
 * On Windows, git otherwise refuses paths of more than 260 characters. Installed packages often have such paths. Other
 * systems ignore this setting.
 */
const LONG_PATHS = ["-c", "core.longpaths=true"];

/** The time limit for commands that run the user's git hooks or wait for a remote. */
export const LONG_LIMIT_MS = 10 * 60_000;
/** When git is told to stop, it removes its lock files. If it still runs after this time, it's killed. */
const KILL_AFTER_MS = 2000;
/**
 * How long to wait for more output after git has exited. A program that a git hook left running could keep the output
 * open forever.
 */
const LAST_OUTPUT_MS = 1000;

export async function runGit(
  reason: GitReason,
  folder: string,
  args: string[],
  call: GitCall = {},
): Promise<string> {
  if (reason === "asked") return start(folder, args, call, stopSignal());
  const harmless = await harmlessArguments(args, () => sharedSettings(call.settingsOf ?? folder));
  return start(folder, harmless, { ...call, env: { GIT_OPTIONAL_LOCKS: "0", ...call.env } });
}

export const readSettings = async (folder: string): Promise<Setting[]> =>
  parseSettings(await start(folder, LIST_SETTINGS));

/** The settings of repositories, by their folder. They're read anew when the file that holds them has changed. */
const known = new Map<string, { state: string; settings: Setting[] }>();
/** Matches settings that have git read further files. */
const READS_MORE = /^(include|includeif|extensions\.worktreeconfig)\b/;

/** Returns "" where the settings don't lie in `.git/config` alone, such as in a worktree or below a repository's root. */
async function stateOfSettings(folder: string): Promise<string> {
  const [config, elsewhere] = await Promise.all(
    ["config", "commondir"].map((name) => stat(join(folder, ".git", name)).catch(() => null)),
  );
  return config && !elsewhere ? `${config.ino} ${config.size} ${config.ctimeMs}` : "";
}

const sharedSettings = shareRuns(async (folder) => {
  const state = await stateOfSettings(folder);
  const last = known.get(folder);
  if (state && last?.state === state) return last.settings;
  const settings = await readSettings(folder);
  const own = settings.flatMap(({ name, isUsers }) => (isUsers ? [] : name));
  // Git leaves a repository's settings out while the user doesn't trust its folder, which belongs to somebody else.
  const isWhole = own.includes("core.repositoryformatversion") && !own.some((name) => READS_MORE.test(name));
  if (state && isWhole) known.set(folder, { state, settings });
  else known.delete(folder);
  return settings;
});

let earlierStart = Promise.resolve();

/**
 * Starting a program holds the host for some milliseconds, and a view of the repository asks git several questions at
 * once. So other work gets its turn between two starts.
 */
function waitToStart(): Promise<void> {
  const earlier = earlierStart;
  earlierStart = earlier.then(letOthersRun);
  return earlier;
}

/** Runs git and returns its output. Git gets no terminal, so neither git nor ssh can ask a question. */
async function start(
  folder: string,
  args: string[],
  call: GitCall = {},
  stopped?: AbortSignal,
): Promise<string> {
  await waitToStart();
  if (stopped?.aborted) throw new GitFailure("STOPPED");
  const { input = "", accepts = [], limitMs = 30_000, mostBytes = 64 * 1024 * 1024, decode = String } = call;
  const git = startPatiently("git", [...LONG_PATHS, ...args], {
    cwd: folder,
    env: {
      ...userEnvironment(),
      GIT_TERMINAL_PROMPT: "0",
      GIT_EDITOR: "true",
      LANGUAGE: "en",
      ...call.env,
    },
  });
  git.once("exit", () => unguard(git));
  return new Promise((resolve, reject) => {
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    let size = 0;
    let stoppedFor: GitFailure | undefined;
    const stop = (code: "TIMEOUT" | "TOO_LARGE" | "STOPPED") => {
      if (stoppedFor) return;
      stoppedFor = new GitFailure(code);
      signalGroup(git, "SIGTERM");
      setTimeout(() => signalGroup(git, "SIGKILL"), KILL_AFTER_MS).unref();
    };
    const collectIn = (chunks: Buffer[]) => (chunk: Buffer) => {
      size += chunk.length;
      if (size > mostBytes) stop("TOO_LARGE");
      else chunks.push(chunk);
    };
    let timer = setTimeout(() => stop("TIMEOUT"), limitMs);
    const hearStop = () => stop("STOPPED");
    stopped?.addEventListener("abort", hearStop);
    const settle = () => {
      clearTimeout(timer);
      stopped?.removeEventListener("abort", hearStop);
    };
    const finish = (code: number | null) => {
      settle();
      if (stoppedFor) return reject(stoppedFor);
      const text = decode(Buffer.concat(output));
      if (code === 0 || (code && accepts.includes(code))) resolve(text);
      else reject(new GitFailure("GIT_FAILED", `${text}${Buffer.concat(errors)}`));
    };

    git.on("error", (error: NodeJS.ErrnoException) => {
      settle();
      reject(new GitFailure(error.code === "ENOENT" ? "GIT_MISSING" : "GIT_FAILED", error.message));
    });
    git.on("exit", (code) => {
      clearTimeout(timer);
      timer = setTimeout(() => setImmediate(finish, code), LAST_OUTPUT_MS);
    });
    git.on("close", finish);
    git.stdout.on("data", call.take ?? collectIn(output));
    git.stderr.on("data", collectIn(errors));
    git.stdin.on("error", () => {}).end(input);
  });
}
