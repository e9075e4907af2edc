/** The answer without the thoughts that some models write into it. */
export function stripThinkTags(text: string): string {
  if (!/<\/?think>/i.test(text)) return text;
  const answer = text.replace(/<think>[\s\S]*?<\/think>/gi, "");
  const afterLastEnd = answer.split(/<\/think>/i).at(-1) ?? "";
  const [beforeFirstStart] = afterLastEnd.split(/<think>/i);
  return beforeFirstStart.replace(/(?<![\n ]) {2,}/g, " ").trim();
}
