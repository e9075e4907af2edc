/*
 * Searches files with ripgrep and then documents, and joins both results under one limit of lines.
 * `prepare` settles the places, the arguments and the consent; `run` gives the files the whole
 * limit first and the documents what is left of it. A match stays joined to its path by a NUL
 * character until the end, where `raw` gets path:match lines and the model gets the matches
 * grouped by file.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { MADE_HERE } from "../../disk/documents";
import type { Threads } from "../../threads/threads";
import { fileFilter } from "./fileFilter";
import { checkPlaces, findText } from "./findLines";
import { readingConsent } from "./readingConsent";
import { createDocumentSearch } from "./searchDocuments";
import type { Tool } from "./tool";

const MOST_MATCHES = 300;
/**
 * Ripgrep shows only the beginning of a longer line, so that one minified file can't flood the
 * answer.
 */
const LONGEST_LINE = 400;

const MOST_NAMED = 10;

export const createGrep = (threads: Threads): Tool => {
  const searchDocuments = createDocumentSearch(threads);
  return {
    name: "Grep",
    description:
      "Searches the text of files, Office and PDF files too, by regular expression (ripgrep). Ignored and hidden files are left out. Gives the matches below the path of their file, as line:text, or only the paths. Search for several patterns with one call by giving a list.",
    parameters: {
      type: "object",
      properties: {
        pattern: {
          anyOf: [{ type: "string" }, { type: "array", items: { type: "string" } }],
          description: "A regular expression, or a list of them",
        },
        path: {
          anyOf: [{ type: "string" }, { type: "array", items: { type: "string" } }],
          description: "Files or folders to search; default: the project",
        },
        glob: { type: "string", description: 'Only files like this, such as "*.{ts,tsx}"' },
        ignore_case: { type: "boolean" },
        files_only: { type: "boolean", description: "Give the files' paths only" },
        context: { type: "integer", description: "Lines to show around each match" },
        limit: { type: "integer", description: `Most lines to give; default: ${MOST_MATCHES}` },
      },
      required: ["pattern"],
    },
    readsOnly: true,
    async prepare(input, context) {
      const { pattern, path = ".", glob, ignore_case, files_only, context: around = 0, limit } = input;
      const named: string[] = [path].flat().map(context.paths.resolve);
      // This folder is hidden, so ripgrep only searches it if its path is among the arguments.
      const madeHere = join(context.project.folder, MADE_HERE);
      // The extra folder is only added when the whole project is searched, and only if it exists,
      // so that ripgrep doesn't complain about a missing path.
      const places =
        named.includes(context.project.folder) && existsSync(madeHere) ? [...named, madeHere] : named;
      const labels = places.map(context.paths.label);
      // A limit of 0 or less still allows one line.
      const most = Math.max(1, limit ?? MOST_MATCHES);
      const patterns: string[] = [pattern].flat();
      // Each pattern has its own "-e", so that one with a leading dash isn't taken for an option.
      const args = [
        ...patterns.flatMap((one) => ["-e", one]),
        ...(files_only ? ["--files-with-matches"] : ["--line-number", "--with-filename", "--no-heading"]),
        ...(around > 0 && !files_only ? ["--context", String(around)] : []),
        ...(ignore_case ? ["--ignore-case"] : []),
        `--max-columns=${LONGEST_LINE}`,
        "--max-columns-preview",
      ];
      const filter = fileFilter(glob ? [glob] : [], labels);
      return {
        consent: await readingConsent("Grep", places, context),
        run: async () => {
          checkPlaces(named, context);
          const found = await findText({ patterns, args, places: labels, filter, most }, context);
          // With a limit of 300 and 120 lines from files, the documents may add 180. Exactly 300
          // lines aren't a cut, so the documents are still searched, with 0 lines left.
          const inDocuments = found.cut
            ? { lines: [], cut: true, unread: [] }
            : await searchDocuments(
                { args, labels, glob: glob || undefined, most: most - found.lines.length },
                context,
              );
          const lines = [...found.lines, ...inDocuments.lines];
          // Only the first NUL character is replaced, the one after the path. Lines that are only
          // paths have none and stay as they are.
          const text = lines.map((line) => line.replace("\0", ":")).join("\n");
          const notes = [
            inDocuments.cut && `[Only the first ${most} lines; narrow the search to see others.]`,
            ...notSearched(inDocuments.unread),
          ].filter(Boolean);
          return {
            raw: text,
            forModel: [text ? groupByFile(lines, labels) : "No match.", ...notes].join("\n"),
          };
        },
      };
    },
  };
};

/**
 * For 12 documents, the note names 10 and ends with "and 2 more".
 */
function notSearched(documents: string[]): string[] {
  if (documents.length === 0) return [];
  const more = documents.length > MOST_NAMED ? ` and ${documents.length - MOST_NAMED} more` : "";
  return [`[Not searched: ${documents.slice(0, MOST_NAMED).join(", ")}${more}. No text was found in them.]`];
}

/**
 * Writes the path of each file once, above the lines that were found in it. If only one file was searched, its path is
 * left out.
 */
function groupByFile(lines: string[], [searched, ...others]: string[]): string {
  // Starting with the searched path makes its heading count as written already. If that path is a
  // folder, the files' paths differ from it and still get their headings.
  let path = others.length ? "" : searched;
  return lines
    .flatMap((line) => {
      const at = line.indexOf("\0");
      if (at < 0) return line;
      const isSame = line.slice(0, at) === path;
      path = line.slice(0, at);
      // "a.ts\03:x" and then "a.ts\09:y" become the three lines a.ts, 3:x and 9:y.
      return isSame ? line.slice(at + 1) : [path, line.slice(at + 1)];
    })
    .join("\n");
}
