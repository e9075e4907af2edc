import { NOT_A_FILE, readBytes } from "../../files/disk/readFile";
import { writeProjectFile } from "../../files/disk/writeFile";
import { ToolError } from "./tool";

/** A file's whole text, null when there is no such file. Anything that isn't text is refused. */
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
  const text = bytes.toString("utf8");
  if (text.includes("\uFFFD") && !Buffer.from(text).equals(bytes))
    throw new ToolError(
      `${label} isn't encoded as UTF-8, so editing it would damage it. Convert it with a command, or edit it with one.`,
    );
  return text;
}

/** A model that rewrites a file sees neither its byte-order mark nor its line ends, so both stay. */
export function keepUnseenSigns(before: string | null, text: string): string {
  if (!before) return text;
  const hasOnlyWindowsEnds = /\n/.test(before) && !/(?<!\r)\n/.test(before);
  const lines = hasOnlyWindowsEnds && !text.includes("\r") ? text.replaceAll("\n", "\r\n") : text;
  return before.startsWith("\uFEFF") && !text.startsWith("\uFEFF") ? `\uFEFF${lines}` : lines;
}

const BINARY_TEST_LENGTH = 8192;
export const isBinary = (bytes: Buffer): boolean => bytes.subarray(0, BINARY_TEST_LENGTH).includes(0);

/** Puts a text in a file's place, through links and with the rights that the file had. */
export async function writeTextFile(path: string, label: string, text: string): Promise<void> {
  try {
    await writeProjectFile(path, text);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    throw new ToolError(
      `${label} can't be written: ${code === "EACCES" || code === "EROFS" ? "permission denied" : message}.`,
    );
  }
}
