import type { SpawnOptions } from "node:child_process";
import { spawn } from "../../system/spawn";

/** Starts ripgrep with limited memory, since it reads lines and ignore files whole, however long they are. */
const WITH_MEMORY_LIMIT = 'ulimit -v 500000 2>/dev/null; exec "$0" "$@"';
/**
 * What the second and the third try leave out when a search runs out of memory: huge files, then the ignore files too.
 */
const LEFT_OUT = [["--max-filesize=100M"], ["--max-filesize=100M", "--no-ignore"]];

/** What can't be read, such as a database's folder in the project, doesn't spoil what is found elsewhere. */
const WITHOUT_UNREADABLE = ["--no-messages", "--no-ignore-messages"];

interface Ending {
  /** null when the search was killed */
  code: number | null;
  /** what is wrong with the search itself; empty when it went well */
  complaint: string;
}

/**
 * Runs ripgrep without the user's own settings for it, and again when it runs out of memory. Each try calls `begin` for
 * a function that takes the output and returns false once it has enough.
 */
export async function runRipgrep(
  args: string[],
  options: SpawnOptions,
  begin: () => (output: string) => boolean,
): Promise<Ending> {
  const { rgPath } = await import("@vscode/ripgrep");
  const attempt = (more: string[]) =>
    new Promise<Ending & { signal: NodeJS.Signals | null }>((resolve, reject) => {
      const whole = [rgPath, "--no-config", "--null", ...WITHOUT_UNREADABLE, ...more, ...args];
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
