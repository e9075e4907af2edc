import { CHANGED_MEANWHILE } from "../../../contract";
import { NOT_A_FILE, readBytes } from "../../disk/readFile";
import { decodeText, isBinary, isExact } from "../../disk/textEncoding";
import { inEncodingOf, writeProjectFile } from "../../disk/writeFile";
import { ToolError } from "./tool";

/** Reads the whole text of a file. Returns null if the file doesn't exist, and throws if it isn't text. */
export async function readTextFile(path: string, label: string): Promise<string | null> {
  let bytes: Buffer;
  try {
    bytes = await readBytes(path);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return null;
    if (code === "EISDIR") throw new ToolError(`${label} is a folder, not a file.`);
    if (code === NOT_A_FILE) throw new ToolError(`${label} is a pipe or device, not a file.`);
    if (code === "EACCES") throw new ToolError(`${label} can't be read: permission denied.`);
    throw new ToolError(`${label} can't be read: ${message}`);
  }
  if (isBinary(bytes)) throw new ToolError(`${label} is a binary file; only text can be edited.`);
  const text = decodeText(bytes);
  if (!isExact(text, bytes))
    throw new ToolError(
      `${label} has an unknown encoding, so editing it would damage it. Convert it with a command, or edit it with one.`,
    );
  return text;
}

/**
 * Call this when a model has rewritten a whole file. The model doesn't see the file's byte-order mark and Windows line
 * ends, so its text lacks them. This adds them to `text` if the old text (`before`) had them.
 */
export function keepTextFormat(before: string | null, text: string): string {
  if (!before) return text;
  const hasOnlyWindowsEnds = /\n/.test(before) && !/(?<!\r)\n/.test(before);
  const lines = hasOnlyWindowsEnds && !text.includes("\r") ? text.replaceAll("\n", "\r\n") : text;
  return before.startsWith("\uFEFF") && !text.startsWith("\uFEFF") ? `\uFEFF${lines}` : lines;
}

/**
 * Replaces a file's text. Fails if somebody has changed the file, so that its text is no longer `before`. The file
 * keeps its permissions, and a link stays a link. It also keeps its encoding, unless that lacks one of the new text's
 * characters. Returns whether the file has become UTF-8 for this reason.
 */
export async function replaceTextFile(
  path: string,
  label: string,
  { before, after }: { before: string | null; after: string },
): Promise<boolean> {
  const check = async () => {
    if ((await readTextFile(path, label)) !== before) throw new ToolError(label + CHANGED_MEANWHILE);
  };
  try {
    const content = await inEncodingOf(path, after);
    await writeProjectFile(path, content, { check });
    return typeof content === "string";
  } catch (error) {
    if (error instanceof ToolError) throw error;
    const { code, message } = error as NodeJS.ErrnoException;
    throw new ToolError(
      `${label} can't be written: ${code === "EACCES" || code === "EROFS" ? "permission denied" : message}.`,
    );
  }
}
