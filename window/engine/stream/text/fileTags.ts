import type { FileBlockData, StreamBlock } from "../../../chat";

/**
 * The tags by which a model proposes a file in its answer: `<file name="a.ts" desc="…">`, the text and
 * `</file>`. The tag stands on a line of its own, at most behind the fence that opens a code block.
 */

export type FileBlock = Extract<StreamBlock, { type: "file" }>;

/** Blanks before a tag. Blank lines don't belong to it: with many of them the search would take very long. */
const INDENT = String.raw`^[^\S\n]*`;
const ATTRIBUTES = `(?:[^>"']|"[^"]*"|'[^']*')*`;
export const FILE_OPENER = new RegExp(
  String.raw`${INDENT}(\x60{3}\S+\s*)?<file\s+(name="[^"]*"${ATTRIBUTES})>`,
  "gm",
);
export const FILE_CLOSER = new RegExp(`${INDENT}</file>`, "gm");
/** Case and the attributes' order don't matter in stored text. */
export const LOOSE_FILE_TAG = new RegExp(String.raw`^\s*<file\s+(${ATTRIBUTES})>`, "i");

/** Nothing when the tag names no file. */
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
