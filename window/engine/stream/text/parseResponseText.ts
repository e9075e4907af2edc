/*
 * Reads a text line by line, with the open block as its main state: lines outside a block become
 * text or start a block, and lines inside one extend it until its end marker. A code block that
 * turns out to begin with a file tag is replaced by a file. A block still open at the end of the
 * text keeps what it has collected.
 */
import type { StreamBlock } from "../../../chat";
import { isCommandLanguage } from "../../reply/commandBlocks";
import { type FileBlock, LOOSE_FILE_TAG, readFileTag } from "./fileTags";

const FENCE = /^[ \t]*```/;
const OPENING_FENCE = /^[ \t]*```(\w*)/;
const CLOSING_TAG = /^[ \t]*<\/file\s*>/i;

type OpenBlock = Extract<StreamBlock, { type: "file" | "code" | "terminal" }>;

/** Splits a reply that was stored as plain text into text, code, commands and files. */
export function parseResponseText(text: string): StreamBlock[] {
  const blocks: StreamBlock[] = [];
  let open: OpenBlock | undefined;
  /** whether to skip the end of the code block that contained the last file */
  let skipsFence = false;

  const begin = (block: OpenBlock): OpenBlock => {
    blocks.push(block);
    return block;
  };

  function addText(content: string): void {
    if (!content) return;
    const isBlank = content.trim() === "";
    if (!isBlank) skipsFence = false;
    const last = blocks.at(-1);
    // Blank text extends a text block but never starts one, so blank lines between two files leave
    // no block.
    if (last?.type === "raw") last.content += content;
    else if (!isBlank) blocks.push({ type: "raw", order: blocks.length, content, data: {} });
  }

  function readOutside(line: string): void {
    if (skipsFence && FENCE.test(line)) {
      skipsFence = false;
      // The rest of the line is read anew, as text may follow the fence.
      return readOutside(line.replace(FENCE, ""));
    }
    const fence = OPENING_FENCE.exec(line);
    if (fence) {
      const [marker, language] = fence;
      const rest = line.slice(marker.length);
      const order = blocks.length;
      const content = rest.trim() === "" ? "" : rest;
      open = begin(
        isCommandLanguage(language.toLowerCase())
          ? { type: "terminal", order, content, data: { language: "terminal" } }
          : { type: "code", order, content, data: { language } },
      );
      return;
    }
    const file = fileAt(line, blocks.length);
    if (file) open = begin(file);
    else addText(line);
  }

  function readInside(block: OpenBlock, line: string): void {
    const end = (block.type === "file" ? CLOSING_TAG : FENCE).exec(line);
    if (end) {
      open = undefined;
      const rest = line.slice(end[0].length);
      if (rest.trim() !== "") addText(rest);
      return;
    }
    block.content += line;
    // The whole content so far is tested, not just the new line, since a tag may span several
    // lines. The pattern is tied to the start, so a tag after other code changes nothing.
    const file = block.type === "code" && fileAt(block.content, block.order);
    if (!file) return;
    file.content = file.content.trimStart();
    blocks[blocks.indexOf(block)] = file;
    open = file;
    skipsFence = true;
  }

  // The lookbehind keeps each line break at the end of its line, so joined lines give the text
  // unchanged.
  for (const line of text.split(/(?<=\n)/)) {
    if (open) readInside(open, line);
    else readOutside(line);
  }
  return blocks;
}

function fileAt(text: string, order: number): FileBlock | undefined {
  const tag = LOOSE_FILE_TAG.exec(text);
  const data = tag && readFileTag(tag[1]);
  return data ? { type: "file", order, content: text.slice(tag[0].length), data } : undefined;
}
