import type { SpawnOptions } from "node:child_process";
import { spawn } from "../../system/spawn";

/** Limits ripgrep's memory, since it reads each line and each `.gitignore` file as a whole. */
const WITH_MEMORY_LIMIT = 'ulimit -v 500000 2>/dev/null; exec "$0" "$@"';
/** If a search runs out of memory, the second try skips huge files. The third try also skips `.gitignore` files. */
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
 * Runs ripgrep without the user's own settings, and again if it runs out of memory. Each try calls `begin`, and passes
 * its output to the returned function, which can return false to end the search.
 */
export async function runRipgrep(
  args: string[],
  options: SpawnOptions,
  begin: () => (output: string) => boolean,
): Promise<Ending> {
  const { rgPath } = await import("@vscode/ripgrep");
  // With "--crlf", `$` also finds the line ends of Windows, but a search for "\r" itself isn't possible.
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
