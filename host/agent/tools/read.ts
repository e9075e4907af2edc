/*
 * Reads one or several files for the model. Preparing a call checks the input, resolves the paths
 * and works out one consent for all of them; the contents are read when the call runs, by
 * readFile. A single file gives its own result or error, while several are joined into one batch,
 * in which names and files are matched by their index.
 */
import type { ContentBlock } from "../../../contract";
import type { Threads } from "../../threads/threads";
import { type ReadFile, readFile } from "./readFile";
import { readingConsent } from "./readingConsent";
import { MOST_LINES } from "./textLines";
import { type Tool, ToolError, type ToolResult } from "./tool";

const MOST_FILES = 10;

export const createRead = (threads: Threads): Tool => ({
  name: "Read",
  description: `Reads files: text with line numbers, pictures as they are, PDF and Office documents as text. Relative paths count from the project. Shows up to ${MOST_LINES} lines; use offset and limit for the rest. Read several files with one call by giving a list.`,
  parameters: {
    type: "object",
    properties: {
      file_path: {
        anyOf: [{ type: "string" }, { type: "array", items: { type: "string" } }],
        description: `A path, or a list of at most ${MOST_FILES}`,
      },
      offset: { type: "integer", description: "First line, from 1" },
      limit: { type: "integer", description: "Number of lines" },
      column: { type: "integer", description: "Where to go on in a very long first line" },
      pages: { type: "string", description: 'Of a PDF: "3" or "2-5"' },
      render: { type: "boolean", description: "See a PDF's pages as pictures, with charts and scans" },
    },
    required: ["file_path"],
  },
  readsOnly: true,
  async prepare(input, context) {
    const { file_path, offset = 1, limit = MOST_LINES, column = 1, pages, render = false } = input;
    // A single path and a list both become a list. A missing file_path becomes [undefined], which
    // the next check refuses.
    const names: string[] = [file_path].flat();
    if (!names.length || names.some((name) => typeof name !== "string" || !name.trim()))
      throw new ToolError("file_path names no file.");
    if (names.length > MOST_FILES) throw new ToolError(`One call reads at most ${MOST_FILES} files.`);
    if (offset < 1) throw new ToolError("Lines are counted from 1.");
    if (limit < 1) throw new ToolError("Ask for at least one line.");
    const paths = names.map(context.paths.resolve);
    // A column below 1 is raised to 1, whereas such an offset or limit has already been refused.
    const part = { from: offset, count: limit, column: Math.max(1, column), pages, render };
    return {
      consent: await readingConsent("Read", paths, context),
      resolvedPath: paths[0],
      run: async () => {
        // Nothing is caught here, so an error of the only file fails the whole call.
        if (names.length === 1) return resultOf(names[0], await readFile(paths[0], part, context, threads));
        // Each read catches its own error. Otherwise one missing file would reject Promise.all,
        // and the texts of the others would be lost.
        const files = await Promise.all(
          paths.map((path) => readFile(path, part, context, threads).catch(failureOf)),
        );
        return resultOfSeveral(names, files);
      },
    };
  },
});

/**
 * Turns only a ToolError into a value that can stand in the batch. Anything else is unexpected and
 * still fails the call.
 */
function failureOf(error: unknown): ToolError {
  if (error instanceof ToolError) return error;
  throw error;
}

/**
 * A kept text is returned as it is, but a kept description of a picture or document is wrapped as
 * a batch of one. A lone text block is unwrapped to a string, which ReadRange depends on: it
 * adapts the closing note only in a string.
 */
function resultOf(name: string, { kept, shown }: ReadFile): ToolResult {
  const [first] = shown;
  return {
    raw: typeof kept === "string" ? kept : batch([[name, { success: true, output: kept }]]),
    forModel: shown.length === 1 && first.type === "text" ? first.text : shown,
  };
}

/**
 * Puts a title before the blocks of each file, so that the model can tell where one ends and the
 * next begins. A failed file shows its error in the same place.
 */
function resultOfSeveral(names: string[], files: (ReadFile | ToolError)[]): ToolResult {
  const forModel = files.flatMap((file, index): ContentBlock[] => {
    const title: ContentBlock = { type: "text", text: `=== ${names[index]} ===` };
    return file instanceof ToolError
      ? [title, { type: "text", text: `Error: ${file.message}` }]
      : [title, ...file.shown];
  });
  const entries = files.map((file, index): [string, object] => [
    names[index],
    file instanceof ToolError
      ? { success: false, error: file.message }
      : { success: true, output: file.kept },
  ]);
  return { raw: batch(entries), forModel };
}

/**
 * The results are keyed by name, so a name given twice keeps only its last entry here, though the
 * model sees both.
 */
const batch = (entries: [string, object][]) => ({ _batch: true, results: Object.fromEntries(entries) });
