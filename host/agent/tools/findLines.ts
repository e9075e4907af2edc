import { existsSync } from "node:fs";
import { inEveryEncoding } from "../../files/search/inEveryEncoding";
import { runRipgrep } from "../../files/search/runRipgrep";
import type { FileFilter } from "./fileFilter";
import { type ToolContext, ToolError } from "./tool";

export interface FoundLines {
  /** Each line begins with a file's path, without "./". A match, if there is one, follows after a NUL character. */
  lines: string[];
  /** there were more lines than `most` */
  cut: boolean;
}

export interface TextQuery {
  /** regular expressions */
  patterns: string[];
  /** more arguments for ripgrep */
  args: string[];
  /** the files and folders to search */
  places: string[];
  filter: FileFilter;
  most: number;
}

const pathOf = (line: string): string => line.split("\0", 1)[0];

/** Throws an error that names the paths that don't exist. Ripgrep would skip a mistyped path without a word. */
export function checkPlaces(places: string[], { paths }: ToolContext): void {
  const missing = places.filter((place) => !existsSync(place)).map(paths.label);
  if (missing.length) throw new ToolError(`There is no ${missing.join(" and no ")}.`);
}

/** Runs ripgrep in the project's folder, and ends it as soon as it has found more than `most` lines. */
export async function findLines(
  { args, filter, most }: { args: string[]; filter: FileFilter; most: number },
  { project, signal }: ToolContext,
): Promise<FoundLines> {
  signal.throwIfAborted();
  // Ripgrep ends each result with a line break. But if it lists only paths, it ends each path with a NUL character.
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
        for (const line of pieces.map((piece) => piece.replace(/^\.\//, "")))
          if (filter.accepts(pathOf(line))) lines.push(line);
        return lines.length <= most;
      };
    },
  ).catch((error: Error) => ({ code: null, complaint: error.message }));
  signal.throwIfAborted();
  if (!lines.length && (complaint || code === null))
    throw new ToolError(`The search failed: ${complaint.trim() || "it was ended"}`);
  return { lines: lines.slice(0, most), cut: lines.length > most };
}

/** Like `findLines`, for text that matches one of the patterns, whichever encoding a file has. */
export async function findText(
  { patterns, args, places, filter, most }: TextQuery,
  context: ToolContext,
): Promise<FoundLines> {
  let cut = false;
  const lines = await inEveryEncoding({
    folder: context.project.folder,
    patterns,
    most,
    async search(options = [], files = places) {
      const found = await findLines({ args: [...options, ...args, "--", ...files], filter, most }, context);
      cut ||= found.cut;
      return found.lines;
    },
    async listFiles(pattern) {
      const listing = ["--files-with-matches", "-e", pattern, "--", ...places];
      return (await findLines({ args: listing, filter, most: Number.POSITIVE_INFINITY }, context)).lines;
    },
    pathOf,
    textOf: (line) => line,
  });
  return { lines: lines.slice(0, most), cut: cut || lines.length > most };
}
