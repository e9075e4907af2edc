const FENCE = /^(`{3,}|~{3,})(.*)$/;
const LIST_ITEM = /^(?:[-*+]|\d{1,9}[.)]) {1,4}(?=\S)/;
const TAB_WIDTH = 4;
/** Deeper than this, a line counts as code. */
const DEEPEST = 3;

const widthOf = (indent: string) =>
  [...indent].reduce((width, character) => width + (character === "\t" ? TAB_WIDTH : 1), 0);

/**
 * Models indent their text at will, and markdown would show such lines as code. They move to the left as far
 * as needed; what belongs to a list or stands in a fenced block keeps its place.
 */
export function normalizeReasoningIndent(text: string): string {
  if (!/^(?: {4}| {0,3}\t)/m.test(text)) return text;
  let fence = "";
  /** where the text of each open list item begins */
  const items: number[] = [];
  const lines = text.split("\n").map((line) => {
    const indent = line.match(/^[ \t]*/)?.[0] ?? "";
    const content = line.slice(indent.length);
    const width = widthOf(indent);
    const [, marks, info] = FENCE.exec(content) ?? [];
    if (fence) {
      if (marks?.startsWith(fence) && !info.trim()) fence = "";
      return line;
    }
    if (!content.trim()) return line;
    while (items.length > 0 && width < items[items.length - 1]) items.pop();
    const deepest = (items.at(-1) ?? 0) + DEEPEST;
    const shownWidth = Math.min(width, deepest);
    if (marks && !(marks.startsWith("`") && info.includes("`"))) fence = marks;
    const marker = LIST_ITEM.exec(content)?.[0];
    if (marker) items.push(shownWidth + marker.length);
    return width > deepest ? " ".repeat(shownWidth) + content : line;
  });
  return lines.join("\n");
}
