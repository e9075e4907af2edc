import { isAscii } from "node:buffer";
import { basename } from "node:path";
import type { ContentBlock } from "../../../contract";
import { encodingOfFile, NOT_A_FILE, openToRead, readBytes } from "../../disk/readFile";
import { isBinary } from "../../disk/textEncoding";
import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";
import { type MediaType, mediaTypeOf } from "./mediaFiles";
import { DOCUMENTS, drawPages, extensionOf, readPages } from "./readPages";
import { type LineRange, readLines } from "./textLines";
import { type ToolContext, ToolError } from "./tool";

export interface ReadPart extends LineRange {
  /** which pages of a PDF to read, such as "2-5" */
  pages?: string;
  /** shows the model a PDF's pages as pictures, in place of their text */
  render: boolean;
}

export interface ReadFile {
  /** what the chat keeps: the text, or the name, type and size of a picture or document */
  kept: string | { type: string; fileName: string; mimeType: string; fileSize: number };
  /** what the model sees */
  shown: ContentBlock[];
}

/** The largest picture that is read, in bytes. The model gets a smaller copy. */
const LARGEST_PICTURE = 64 * 1024 ** 2;

const asText = ({ text, rest }: { text: string; rest?: string }): ContentBlock => ({
  type: "text",
  text: [text || (rest ? "" : "(The file is empty.)"), rest && `[${rest}]`].filter(Boolean).join("\n"),
});

export async function readFile(
  path: string,
  part: ReadPart,
  context: ToolContext,
  threads: Threads,
): Promise<ReadFile> {
  const label = context.paths.label(path);
  const { size, start } = await readStart(path, context.paths.describeRename(path) ?? label);
  const media = mediaTypeOf(start);
  if (media?.kind === "image" || (media && part.render))
    return readMedia(path, size, media, part.pages, threads);
  if (media || (isBinary(start) && DOCUMENTS.has(extensionOf(path)))) {
    const document = await readPages(path, part.pages, threads);
    const kept =
      media && !part.pages
        ? { type: media.kind, fileName: basename(path), mimeType: media.mimeType, fileSize: size }
        : document.text;
    return { kept, shown: [asText(document)] };
  }
  if (isBinary(start))
    throw new ToolError(`${label} is a binary file of ${size} bytes. Use a command to look into it.`);
  const lines = await readLines(path, part);
  await context.paths.noteRead(path);
  const isPlain = isAscii(start) && isAscii(Buffer.from(lines.text));
  const encoding = isPlain ? "utf-8" : await encodingOfFile(path);
  // Commands write UTF-8, which would be unreadable in such a text, for example in a CSV file made by Excel.
  const note =
    encoding === "utf-8" ? "" : `[In ${encoding}, which Edit and Write keep. A command must keep it too.]\n`;
  return { kept: lines.text, shown: [asText({ ...lines, text: note + lines.text })] };
}

/** Reads how a file begins. The errors have short names such as `not_a_file`, for which the chat shows a readable text. */
async function readStart(path: string, missing: string): Promise<{ size: number; start: Buffer }> {
  const file = await openToRead(path).catch(({ code, message }: NodeJS.ErrnoException) => {
    if (code === "ENOENT" || code === "ENOTDIR") throw new ToolError(`file_not_found: ${missing}`);
    if (code === NOT_A_FILE) throw new ToolError("not_a_file");
    throw new ToolError(code === "EACCES" ? "permission_denied" : message);
  });
  try {
    const stats = await file.stat();
    if (stats.isDirectory()) throw new ToolError("is_directory");
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(stats.size, 8192)), 0, undefined, 0);
    return { size: stats.size, start: buffer.subarray(0, bytesRead) };
  } finally {
    await file.close();
  }
}

async function readMedia(
  path: string,
  fileSize: number,
  { kind, mimeType }: MediaType,
  pages: string | undefined,
  threads: Threads,
): Promise<ReadFile> {
  const fileName = basename(path);
  const kept = { type: kind, fileName, mimeType, fileSize };
  const note = (text: string): ContentBlock => ({ type: "text", text });
  const tooLarge = { kept, shown: [note(`${fileName} is too large to show. Make a smaller copy.`)] };
  if (kind === "image" && fileSize > LARGEST_PICTURE) return tooLarge;
  const { pictures, title } =
    kind === "pdf"
      ? await drawPages(path, pages, threads)
      : { pictures: [await readBytes(path)], title: fileName };
  const shown = [note(`${title}:`)];
  for (const picture of pictures) {
    const pieces = await threads.run(fileTasks.preparePicture, picture).catch(() => "unreadable" as const);
    if (pieces === "too large") return tooLarge;
    if (pieces === "unreadable") return { kept, shown: [note(`${fileName} is damaged and can't be shown.`)] };
    for (const { bytes, type } of pieces)
      shown.push({
        type: "image",
        source: { type: "base64", media_type: type, data: Buffer.from(bytes).toString("base64") },
      });
  }
  return { kept, shown };
}
