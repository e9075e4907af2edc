export interface SkillMention {
  name: string;
  /** of the slash */
  start: number;
  end: number;
}

/** Skills named inside a message, each with a slash before it. */
export function findInlineSkillMentions(text: string, names: ReadonlySet<string>): SkillMention[] {
  return [...text.matchAll(/(?<=^|\s)\/([a-z][\w-]*)\b/gi)].flatMap(({ 1: name, index: start }) =>
    names.has(name) ? { name, start, end: start + 1 + name.length } : [],
  );
}

export function stripInlineSkillMentions(text: string, mentions: readonly SkillMention[]): string {
  let rest = "";
  let at = 0;
  for (const { start, end } of mentions.toSorted((a, b) => a.start - b.start)) {
    if (start < at) continue;
    rest += text.slice(at, start);
    at = end;
  }
  return (rest + text.slice(at)).replace(/\s{2,}/g, " ").trim();
}

/** What follows the name that the message begins with, up to the next one. For a skill named elsewhere, all of it. */
export function argumentsOf(name: string, text: string, mentions: readonly SkillMention[]): string {
  const [first, next] = mentions;
  const isCalled = first.name === name && text.slice(0, first.start).trim() === "";
  const following = isCalled ? text.slice(first.end, next?.start).trim() : "";
  return following || stripInlineSkillMentions(text, mentions);
}

/** Only $ARGUMENTS: a $1 in a skill mostly belongs to a script. */
export const fillSkillArguments = (instructions: string, args: string): string =>
  instructions.replaceAll("$ARGUMENTS", () => args);

/** Stands for a message that holds nothing but skills. */
export function buildSkillPlaceholderText(names: readonly string[]): string {
  if (names.length === 0) return "";
  const comma = names.length > 2 ? "," : "";
  const list = names.length === 1 ? names[0] : `${names.slice(0, -1).join(", ")}${comma} and ${names.at(-1)}`;
  return `Apply the ${list} skill${names.length > 1 ? "s" : ""}.`;
}
