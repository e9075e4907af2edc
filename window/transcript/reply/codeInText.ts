import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";

/** Older replies keep their blocks of code apart from the text in which they stood. */
type CodePart = Extract<ResponseContentItem, { type: "code_block" | "terminal_command" }>;
type TextPart = Extract<ResponseContentItem, { type: "raw_text" }>;

const isCode = (item: ResponseContentItem | undefined): item is CodePart =>
  item?.type === "code_block" || item?.type === "terminal_command";

/** Whether two texts are the same code, however it is indented. */
export const isSameCode = (a: string, b: string): boolean =>
  a.replace(/\s+/g, " ").trim() === b.replace(/\s+/g, " ").trim();

/** The text with what follows it, and the commands that the user ran in either. */
export const joinText = (
  before: TextPart,
  content: string,
  commandsRun: readonly string[] = [],
): TextPart => ({
  ...before,
  content,
  ...(commandsRun.length > 0 && { commandsRun: [...(before.commandsRun ?? []), ...commandsRun] }),
});

/** Within a list, all lines of the block are indented like the first. */
function toFence(text: string, { type, content }: CodePart): string {
  const lineBefore = text.slice(text.lastIndexOf("\n") + 1);
  const isInPlace = /^\s*(?:(?:[-*+]|\d{1,9}[.)])\s+)*$/.test(lineBefore);
  const indent = isInPlace ? " ".repeat(lineBefore.length) : "";
  const code = toDisplayText(content.text).replace(/\r\n/g, "\n").replace(/\n$/, "");
  const [first, ...others] = code.split("\n");
  const isDeep = others.every((line) => !line.trim() || line.startsWith(indent));
  const body = [first, ...others.map((line) => (isDeep || !line.trim() ? line : indent + line))].join("\n");
  const longestInside = Math.max(2, ...(code.match(/`+/g) ?? []).map(({ length }) => length));
  const fence = "`".repeat(longestInside + 1);
  const language = type === "terminal_command" ? "terminal" : (content.language ?? "");
  return `${isInPlace ? "" : "\n"}${fence}${language}\n${indent}${body}\n${indent}${fence}`;
}

/** Puts code that is stored apart back into the text around it, so that both are read as one. */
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
