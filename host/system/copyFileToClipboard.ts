import { spawn } from "node:child_process";
import { pathToFileURL } from "node:url";
import type { OpenResult } from "../../contract";

/** Programs that put something on the clipboard; the first that is installed and works does it. */
const CLIPBOARD_PROGRAMS: [command: string, ...args: string[]][] = [
  ["wl-copy", "--type", "text/uri-list"],
  ["xclip", "-selection", "clipboard", "-t", "text/uri-list"],
];

/** Puts the file itself on the clipboard, for file managers to paste. */
export async function copyFileToClipboard(path: string): Promise<OpenResult> {
  const programs: typeof CLIPBOARD_PROGRAMS =
    process.platform === "darwin"
      ? [
          [
            "osascript",
            "-e",
            "on run argv",
            "-e",
            "set the clipboard to POSIX file (item 1 of argv)",
            "-e",
            "end run",
            path,
          ],
        ]
      : CLIPBOARD_PROGRAMS;
  for (const [command, ...args] of programs)
    if (await feed(command, args, `${pathToFileURL(path)}\r\n`)) return { ok: true };
  return { ok: false, error: "Copying a file needs wl-clipboard or xclip, and neither works here." };
}

/** These programs stay in the background to serve the clipboard, so their output must not be waited for. */
const feed = (command: string, args: string[], input: string): Promise<boolean> =>
  new Promise((resolve) => {
    const program = spawn(command, args, { stdio: ["pipe", "ignore", "ignore"] });
    program.on("error", () => resolve(false));
    program.on("exit", (code) => resolve(code === 0));
    program.stdin.on("error", () => {});
    program.stdin.end(input);
  });
