/** Matches tagged thoughts. It also matches code, which is then passed over: a tag in code is only an example. */
const CODE_OR_THOUGHT =
  /^[ \t]*(?:(?:[-*+]|\d+[.)])[ \t]+)*(`{3,}|~{3,})[\s\S]*?(?:\n[ \t]*\1|(?![\s\S]))|`[^`\n]*(?:`|$)|<think>(?:[\s\S]*?<\/think>|[\s\S]*)|<\/think>/gim;

/** Removes the thoughts that some models write into their answer. */
export function stripThinkTags(text: string): string {
  if (!/<\/?think>/i.test(text)) return text;
  let answer = "";
  let end = 0;
  for (const { 0: found, index } of text.matchAll(CODE_OR_THOUGHT)) {
    if (!found.startsWith("<")) continue;
    // A closing tag without an opening one means that the text began with thoughts.
    answer = found.startsWith("</") ? "" : answer + text.slice(end, index);
    end = index + found.length;
    if (answer.endsWith(" ")) while (text[end] === " ") end++;
  }
  return (answer + text.slice(end)).trim();
}
