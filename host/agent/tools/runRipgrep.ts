import { once } from "node:events";
import { startRipgrep } from "../../files/search/startRipgrep";
import type { FileFilter } from "./fileFilter";
import { type ToolContext, ToolError } from "./tool";

const NOTHING_FOUND = 1;
/** A complaint about an ignore file quotes it, and that file may be a link to any other. */
const QUIET = ["--no-ignore-messages"];

export interface FoundLines {
  lines: string[];
  /** more was found than asked for */
  cut: boolean;
}

/** Each line begins with a path, which a NUL ends where more follows. */
const pathOf = (line: string): string => line.split("\0", 1)[0];

/** Runs ripgrep in the project and ends it as soon as it has found enough. */
export async function runRipgrep(
  { args, filter, most }: { args: string[]; filter: FileFilter; most: number },
  { projectDir, signal }: ToolContext,
): Promise<FoundLines> {
  signal.throwIfAborted();
  const command = await startRipgrep(
    ["--color=never", "--path-separator=/", ...QUIET, ...filter.args, ...args],
    { cwd: projectDir, windowsHide: true, signal },
  );
  // Lists of files have nothing but NULs between the paths.
  const separator = args.some((arg) => arg === "--files" || arg === "--files-with-matches") ? "\0" : "\n";
  const lines: string[] = [];
  let begun = "";
  let complaint = "";
  let cut = false;
  command.stdout.setEncoding("utf8").on("data", (text: string) => {
    if (cut) return;
    const pieces = (begun + text).split(separator);
    begun = pieces.pop() as string;
    for (const line of pieces) if (filter.accepts(pathOf(line))) lines.push(line.replace("\0", ":"));
    if (lines.length <= most) return;
    cut = true;
    lines.length = most;
    command.kill();
  });
  command.stderr.setEncoding("utf8").on("data", (text: string) => {
    complaint = (complaint + text).slice(0, 2000);
  });
  const [code] = await once(command, "close").catch((error: Error) => {
    complaint = error.message;
    return [null];
  });
  signal.throwIfAborted();
  if (!cut && code !== 0 && code !== NOTHING_FOUND && !lines.length)
    throw new ToolError(`The search failed: ${complaint.trim() || `exit code ${code}`}`);
  return { lines, cut };
}
