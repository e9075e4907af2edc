import { spawn } from "node:child_process";
import { guarded, unguard } from "../../system/processGuard";
import { signalGroup } from "../../system/signalGroup";
import { userEnvironment } from "../../system/userEnvironment";
import { GitFailure } from "./GitFailure";

export interface GitCall {
  input?: string;
  /** exit codes besides 0 that are no failure */
  accepts?: number[];
  limitMs?: number;
  mostBytes?: number;
  env?: Record<string, string>;
}

/** For commands that run the user's hooks or wait for a remote. */
export const LONG_LIMIT_MS = 10 * 60_000;
/** After a signal git takes its lock files away, unless it is killed first. */
const KILL_AFTER_MS = 2000;
/** What a hook leaves running may keep git's output open for ever. */
const LAST_OUTPUT_MS = 1000;

/**
 * Runs git as the user has set it up, hooks and filters included, and answers its output. It has no terminal,
 * so neither it nor ssh can ask a question. Throws a GitFailure with git's own words.
 */
export function runGit(folder: string, args: string[], call: GitCall = {}): Promise<string> {
  const { input = "", accepts = [], limitMs = 30_000, mostBytes = 64 * 1024 * 1024 } = call;
  const isWindows = process.platform === "win32";
  const git = guarded(
    (mark) =>
      spawn("git", args, {
        cwd: folder,
        detached: !isWindows,
        windowsHide: true,
        env: {
          ...userEnvironment(),
          GIT_TERMINAL_PROMPT: "0",
          GIT_EDITOR: "true",
          LANGUAGE: "en",
          ...call.env,
          ...mark,
        },
      }),
    "patient",
  );
  git.once("exit", () => unguard(git));
  return new Promise((resolve, reject) => {
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    let size = 0;
    let stoppedFor: GitFailure | undefined;
    const stop = (code: "TIMEOUT" | "TOO_LARGE") => {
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
    const finish = (code: number | null) => {
      clearTimeout(timer);
      if (stoppedFor) return reject(stoppedFor);
      const text = Buffer.concat(output).toString();
      if (code === 0 || (code && accepts.includes(code))) resolve(text);
      else reject(new GitFailure("GIT_FAILED", `${text}${Buffer.concat(errors)}`));
    };

    git.on("error", (error: NodeJS.ErrnoException) => {
      clearTimeout(timer);
      reject(new GitFailure(error.code === "ENOENT" ? "GIT_MISSING" : "GIT_FAILED", error.message));
    });
    git.on("exit", (code) => {
      clearTimeout(timer);
      timer = setTimeout(() => setImmediate(finish, code), LAST_OUTPUT_MS);
    });
    git.on("close", finish);
    git.stdout.on("data", collectIn(output));
    git.stderr.on("data", collectIn(errors));
    git.stdin.on("error", () => {}).end(input);
  });
}
