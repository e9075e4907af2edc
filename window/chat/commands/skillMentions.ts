export interface SkillMention {
  name: string;
  /** where its slash stands */
  start: number;
  end: number;
}

/** Skills named inside a message, each with a slash before it. A path such as /test/results names none. */
export function findInlineSkillMentions(text: string, names: ReadonlySet<string>): SkillMention[] {
  return [...text.matchAll(/(?<=^|\s)\/([a-z][\w-]*)\b(?![-.]\w|[\\/])/gi)].flatMap(
    ({ 1: name, index: start }) => (names.has(name) ? { name, start, end: start + 1 + name.length } : []),
  );
}

/** Removes the mentions, each with the blanks after it. The rest stays as it is, since it may be code. */
export function stripInlineSkillMentions(text: string, mentions: readonly SkillMention[]): string {
  let rest = "";
  let at = 0;
  for (const { start, end } of mentions.toSorted((a, b) => a.start - b.start)) {
    if (start < at) continue;
    rest += text.slice(at, start);
    at = end;
    while (/[ \t]/.test(text.charAt(at))) at++;
    if (/^\n?$/.test(text.charAt(at))) rest = rest.replace(/[ \t]+$/, "");
  }
  return (rest + text.slice(at)).replace(/^\s*\n/, "").trimEnd();
}

/** The word that joins two calls, such as "and" in "/a 7, and /b 8". */
const JOINT =
  /(?:^|\s)(?:and|then|and then|und|dann|und dann|et|puis|et puis|y|luego|y luego|e|poi|e poi|と|そして|[&+])$/i;

const withoutJoint = (words: string): string => words.trim().replace(JOINT, "").replace(/[,;]$/, "");

/**
 * What a message tells a skill. If the message begins with a skill, each skill gets the words up to the next
 * mention. A skill that is named elsewhere, or has no words of its own, gets the whole text.
 */
export function argumentsOf(name: string, text: string, mentions: readonly SkillMention[]): string {
  const isRow = text.slice(0, mentions[0].start).trim() === "";
  const index = mentions.findIndex((mention) => mention.name === name);
  const next = mentions[index + 1];
  const following = text.slice(mentions[index].end, next?.start);
  const own = isRow && (next ? withoutJoint(following) : following.trim());
  return own || withoutJoint(stripInlineSkillMentions(text, mentions));
}

/** Fills in $ARGUMENTS alone, since a $1 in a skill mostly belongs to a script. */
export const fillSkillArguments = (instructions: string, args: string): string =>
  instructions.replaceAll("$ARGUMENTS", () => args);

/** Stands for a message that holds nothing but skills. */
export function buildSkillPlaceholderText(names: readonly string[]): string {
  if (names.length === 0) return "";
  const comma = names.length > 2 ? "," : "";
  const list = names.length === 1 ? names[0] : `${names.slice(0, -1).join(", ")}${comma} and ${names.at(-1)}`;
  return `Apply the ${list} skill${names.length > 1 ? "s" : ""}.`;
}
