import type { FileBlockData, StreamBlock } from "../../../chat";

/**
 * The tags with which a model proposes a file in its answer: `<file name="a.ts" desc="…">`, the file's text and
 * `</file>`. Each tag begins a line, but the start of a code block may come before `<file`.
 */

export type FileBlock = Extract<StreamBlock, { type: "file" }>;

/** Spaces and tabs before a tag. Line breaks are excluded, since a search over many blank lines would be very slow. */
const INDENT = String.raw`^[^\S\n]*`;
const ATTRIBUTES = `(?:[^>"']|"[^"]*"|'[^']*')*`;
export const FILE_OPENER = new RegExp(
  String.raw`${INDENT}(\x60{3}\S+\s*)?<file\s+(name="[^"]*"${ATTRIBUTES})>`,
  "gm",
);
export const FILE_CLOSER = new RegExp(`${INDENT}</file>`, "gm");
/** Matches tags in stored text, in any letter case and with the attributes in any order. */
export const LOOSE_FILE_TAG = new RegExp(String.raw`^\s*<file\s+(${ATTRIBUTES})>`, "i");

/** Returns undefined if the tag names no file. */
export function readFileTag(attributes: string): FileBlockData | undefined {
  const values = new Map<string, string>();
  for (const [, name, quoted, single] of attributes.matchAll(/([\w-]+)=(?:"([^"]*)"|'([^']*)')/g))
    values.set(name.toLowerCase(), quoted ?? single);
  const filepath = values.get("name");
  if (filepath === undefined) return undefined;
  return {
    filepath,
    description: values.get("desc") ?? values.get("description"),
    changeExplanation: values.get("explanation"),
  };
}
