import { type FileHandle, open, stat } from "node:fs/promises";
import { basename } from "node:path";
import type { ContentBlock } from "../../../contract";
import { isBinary } from "./fileText";
import { type MediaType, mediaTypeOf } from "./mediaFiles";
import { readingConsent } from "./readingConsent";
import { MOST_LINES, readLines } from "./textLines";
import { type Tool, type ToolContext, ToolError, type ToolResult } from "./tool";

const MOST_FILES = 10;
/** Providers refuse larger ones. */
const LARGEST_MEDIA = 5 * 1024 * 1024;

export const read: Tool = {
  name: "Read",
  description: `Reads files: text with line numbers, pictures and PDFs as they are. Relative paths count from the project. Shows up to ${MOST_LINES} lines; use offset and limit for the rest. Read several files with one call by giving a list.`,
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
    },
    required: ["file_path"],
  },
  readsOnly: true,
  async prepare({ file_path, offset = 1, limit = MOST_LINES, column = 1 }, context) {
    const names: string[] = [file_path].flat();
    if (!names.length || names.some((name) => typeof name !== "string" || !name.trim()))
      throw new ToolError("missing_file_path");
    if (names.length > MOST_FILES) throw new ToolError("read_batch_max_paths_exceeded");
    if (offset < 1) throw new ToolError("invalid_offset: lines are counted from 1");
    if (limit < 1) throw new ToolError("invalid_limit: ask for at least one line");
    const paths = names.map(context.paths.resolve);
    const range = { from: offset, count: limit, column: Math.max(1, column) };
    return {
      consent: await readingConsent("Read", paths, context),
      resolvedPath: paths[0],
      run: async () => {
        if (paths.length > 1) return readSeveral(names, paths, range, context);
        const file = await readOne(paths[0], range, context);
        return file.media
          ? {
              raw: { _batch: true, results: { [names[0]]: { success: true, output: file.media } } },
              forModel: file.blocks,
            }
          : { raw: file.text, forModel: withRest(file) };
      },
    };
  },
};

interface ReadFile {
  text: string;
  rest?: string;
  media?: { type: string; fileName: string; mimeType: string; fileSize: number };
  blocks?: ContentBlock[];
}

const withRest = ({ text, rest }: ReadFile): string =>
  [text || (rest ? "" : "(The file is empty.)"), rest && `[${rest}]`].filter(Boolean).join("\n");

async function readSeveral(
  names: string[],
  paths: string[],
  range: Parameters<typeof readLines>[1],
  context: ToolContext,
): Promise<ToolResult> {
  const results: Record<string, { success: boolean; output?: unknown; error?: string }> = {};
  const blocks: ContentBlock[] = [];
  const add = (text: string) => blocks.push({ type: "text", text });
  for (const [index, path] of paths.entries()) {
    const name = names[index];
    try {
      const file = await readOne(path, range, context);
      results[name] = { success: true, output: file.media ?? file.text };
      add(`=== ${name} ===\n${file.media ? "" : withRest(file)}`);
      blocks.push(...(file.blocks ?? []));
    } catch (error) {
      if (!(error instanceof ToolError)) throw error;
      results[name] = { success: false, error: error.message };
      add(`=== ${name} ===\nError: ${error.message}`);
    }
  }
  return { raw: { _batch: true, results }, forModel: blocks };
}

async function readOne(
  path: string,
  range: Parameters<typeof readLines>[1],
  context: ToolContext,
): Promise<ReadFile> {
  const label = context.paths.label(path);
  const file = await openFile(path, label);
  let start: Buffer;
  let size: number;
  try {
    const stats = await file.stat();
    if (stats.isDirectory()) throw new ToolError("is_directory");
    if (!stats.isFile()) throw new ToolError("not_a_file");
    size = stats.size;
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, 8192)), 0, undefined, 0);
    start = buffer.subarray(0, bytesRead);
    const media = mediaTypeOf(start);
    if (media) return await readMedia(file, path, size, media);
  } finally {
    await file.close();
  }
  if (isBinary(start))
    throw new ToolError(`${label} is a binary file of ${size} bytes. Use a command to look into it.`);
  const lines = await readLines(path, range);
  await context.paths.noteRead(path);
  return lines;
}

async function openFile(path: string, label: string): Promise<FileHandle> {
  try {
    return await open(path);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") throw new ToolError(`file_not_found: ${label}`);
    if (code === "EACCES") throw new ToolError("permission_denied");
    if (code === "EISDIR" || (await stat(path)).isDirectory()) throw new ToolError("is_directory");
    throw new ToolError(message);
  }
}

async function readMedia(
  file: FileHandle,
  path: string,
  fileSize: number,
  { kind, mimeType }: MediaType,
): Promise<ReadFile> {
  const fileName = basename(path);
  const media = { type: kind, fileName, mimeType, fileSize };
  if (fileSize > LARGEST_MEDIA)
    return {
      text: "",
      media,
      blocks: [
        { type: "text", text: `${fileName} has ${fileSize} bytes, too many to show. Make a smaller copy.` },
      ],
    };
  const source = {
    type: "base64" as const,
    media_type: mimeType,
    data: (await file.readFile()).toString("base64"),
  };
  return {
    text: "",
    media,
    blocks: [
      { type: "text", text: `${fileName}:` },
      kind === "image" ? { type: "image", source } : { type: "file", source, name: fileName },
    ],
  };
}
