import { existsSync } from "node:fs";
import { runRipgrep } from "../../files/search/runRipgrep";
import type { FileFilter } from "./fileFilter";
import { type ToolContext, ToolError } from "./tool";

export interface FoundLines {
  /** each begins with a path; a NUL separates it from the rest of the line */
  lines: string[];
  /** there were more lines than `most` */
  cut: boolean;
}

const pathOf = (line: string): string => line.split("\0", 1)[0];

/** Reports mistyped paths, since ripgrep skips them without a word. */
export function checkPlaces(places: string[], { paths }: ToolContext): void {
  const missing = places.filter((place) => !existsSync(place)).map(paths.label);
  if (missing.length) throw new ToolError(`There is no ${missing.join(" and no ")}.`);
}

/** Runs ripgrep in the project, and ends it as soon as it has found enough. */
export async function findLines(
  { args, filter, most }: { args: string[]; filter: FileFilter; most: number },
  { project, signal }: ToolContext,
): Promise<FoundLines> {
  signal.throwIfAborted();
  // Ripgrep ends each path with a NUL if it lists only paths.
  const separator = args.some((arg) => arg === "--files" || arg === "--files-with-matches") ? "\0" : /\r?\n/;
  let lines: string[] = [];
  const { code, complaint } = await runRipgrep(
    ["--color=never", "--path-separator=/", ...filter.args, ...args],
    { cwd: project.folder, signal },
    () => {
      lines = [];
      let begun = "";
      return (text) => {
        const pieces = (begun + text).split(separator);
        begun = pieces.pop() as string;
        for (const line of pieces) if (filter.accepts(pathOf(line))) lines.push(line);
        return lines.length <= most;
      };
    },
  ).catch((error: Error) => ({ code: null, complaint: error.message }));
  signal.throwIfAborted();
  if (!lines.length && (complaint || code === null))
    throw new ToolError(`The search failed: ${complaint.trim() || "it was ended"}`);
  const cut = lines.length > most;
  return { lines: lines.slice(0, most), cut };
}
