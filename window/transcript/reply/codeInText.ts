import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { fenceFor } from "../../kit";

/** Replies from older versions store their blocks of code separately from the text. */
type CodePart = Extract<ResponseContentItem, { type: "code_block" | "terminal_command" }>;
type TextPart = Extract<ResponseContentItem, { type: "raw_text" }>;

const isCode = (item: ResponseContentItem | undefined): item is CodePart =>
  item?.type === "code_block" || item?.type === "terminal_command";

/** Whether two texts are the same code, apart from blanks and line breaks. */
export const isSameCode = (a: string, b: string): boolean =>
  a.replace(/\s+/g, " ").trim() === b.replace(/\s+/g, " ").trim();

export const joinText = (
  before: TextPart,
  content: string,
  commandsRun: readonly string[] = [],
): TextPart => ({
  ...before,
  content,
  ...(commandsRun.length > 0 && { commandsRun: [...(before.commandsRun ?? []), ...commandsRun] }),
});

/** Writes the code as a fenced block. Within a list, every line gets the indent of the list item. */
function toFence(text: string, { type, content }: CodePart): string {
  const lineBefore = text.slice(text.lastIndexOf("\n") + 1);
  const isInPlace = /^\s*(?:(?:[-*+]|\d{1,9}[.)])\s+)*$/.test(lineBefore);
  const indent = isInPlace ? " ".repeat(lineBefore.length) : "";
  const code = toDisplayText(content.text).replace(/\r\n/g, "\n").replace(/\n$/, "");
  const [first, ...others] = code.split("\n");
  const isDeep = others.every((line) => !line.trim() || line.startsWith(indent));
  const body = [first, ...others.map((line) => (isDeep || !line.trim() ? line : indent + line))].join("\n");
  const fence = fenceFor(code);
  const language = type === "terminal_command" ? "terminal" : (content.language ?? "");
  return `${isInPlace ? "" : "\n"}${fence}${language}\n${indent}${body}\n${indent}${fence}`;
}

/** Puts separately stored code back into the text around it, so that both are drawn as one text. */
export function withCodeInText(items: readonly ResponseContentItem[]): readonly ResponseContentItem[] {
  if (!items.some(isCode)) return items;
  const joined: ResponseContentItem[] = [];
  for (const [index, item] of items.entries()) {
    const last = joined.at(-1);
    const isBesideCode = isCode(item) || (item.type === "raw_text" && isCode(items[index - 1]));
    if (!isBesideCode) {
      joined.push(item);
      continue;
    }
    const before: TextPart =
      last?.type === "raw_text" && !item.turnStart ? last : { type: "raw_text", content: "" };
    if (before === last) joined.pop();
    const text = toDisplayText(before.content);
    if (!isCode(item)) {
      const own = toDisplayText(item.content);
      joined.push(joinText(before, `${text}${/^\s*\n/.test(own) ? "" : "\n"}${own}`, item.commandsRun));
      continue;
    }
    const hasRun = item.type === "terminal_command" && item.content.hasRun;
    joined.push(joinText(before, text + toFence(text, item), hasRun ? [item.content.text] : []));
  }
  return joined;
}
