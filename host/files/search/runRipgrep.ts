import type { SpawnOptions } from "node:child_process";
import { spawn } from "../../system/spawn";

/**
 * Runs ripgrep with a limit on its memory. Ripgrep reads each line and each `.gitignore` file as a whole, and these can
 * be huge.
 */
const WITH_MEMORY_LIMIT = 'ulimit -v 500000 2>/dev/null; exec "$0" "$@"';
/**
 * If a search runs out of memory, it's tried again without huge files. If that fails too, it's tried once more without
 * reading any `.gitignore` file.
 */
const LEFT_OUT = [["--max-filesize=100M"], ["--max-filesize=100M", "--no-ignore"]];

/** Files that can't be read, such as those of a database in the project, don't make the search fail. */
const WITHOUT_UNREADABLE = ["--no-messages", "--no-ignore-messages"];

interface Ending {
  /** null when the search was killed */
  code: number | null;
  /** the error that ripgrep has reported, or an empty text */
  complaint: string;
}

/**
 * Runs ripgrep without the user's own settings. If it runs out of memory, runs it again. For each run, `begin` is
 * called and returns a function. This function gets the output piece by piece. It can return false to end the search.
 */
export async function runRipgrep(
  args: string[],
  options: SpawnOptions,
  begin: () => (output: string) => boolean,
): Promise<Ending> {
  const { rgPath } = await import("@vscode/ripgrep");
  // With "--crlf", `$` also finds the end of a line in files from Windows. But then one can't search for "\r" itself.
  const lineEnds = args.some((arg) => /\\r|\r/.test(arg)) ? [] : ["--crlf"];
  const attempt = (more: string[]) =>
    new Promise<Ending & { signal: NodeJS.Signals | null }>((resolve, reject) => {
      const whole = [rgPath, "--no-config", "--null", ...lineEnds, ...WITHOUT_UNREADABLE, ...more, ...args];
      const [command, ...rest] =
        process.platform === "win32" ? whole : ["/bin/sh", "-c", WITH_MEMORY_LIMIT, ...whole];
      const search = spawn(command, rest, { ...options, stdio: ["ignore", "pipe", "pipe"] });
      const take = begin();
      let takesMore = true;
      let complaint = "";
      search.stdout.setEncoding("utf8").on("data", (output: string) => {
        try {
          takesMore &&= take(output);
        } catch (error) {
          takesMore = false;
          reject(error);
        }
        if (!takesMore) search.kill();
      });
      search.stderr.setEncoding("utf8").on("data", (text: string) => {
        complaint = (complaint + text).slice(0, 2000);
      });
      search.on("error", reject);
      search.on("close", (code, signal) => resolve({ code, signal, complaint }));
    });
  let ending = await attempt([]);
  for (const more of LEFT_OUT) if (ending.signal === "SIGABRT") ending = await attempt(more);
  return ending;
}
