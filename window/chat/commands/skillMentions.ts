export interface SkillMention {
  name: string;
  /** the position of the slash */
  start: number;
  end: number;
}

/** Finds the skills that a message names, each after a slash. A path such as /test/results isn't a skill. */
export function findInlineSkillMentions(text: string, names: ReadonlySet<string>): SkillMention[] {
  return [...text.matchAll(/(?<=^|\s)\/([a-z][\w-]*)\b(?![-.]\w|[\\/])/gi)].flatMap(
    ({ 1: name, index: start }) => (names.has(name) ? { name, start, end: start + 1 + name.length } : []),
  );
}

/** Removes the skills' names and the spaces after them. The rest stays unchanged, since it may be code. */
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

/** Matches a word that joins two skills, such as "and" in "/a 7, and /b 8". */
const JOINT =
  /(?:^|\s)(?:and|then|and then|und|dann|und dann|et|puis|et puis|y|luego|y luego|e|poi|e poi|と|そして|[&+])$/i;

const withoutJoint = (words: string): string => words.trim().replace(JOINT, "").replace(/[,;]$/, "");

/**
 * The part of a message that is meant for a skill. If the message begins with a skill, each skill gets the text up to
 * the next skill's name. A skill that is named elsewhere or has no text of its own gets the whole message.
 */
export function argumentsOf(name: string, text: string, mentions: readonly SkillMention[]): string {
  const isRow = text.slice(0, mentions[0].start).trim() === "";
  const index = mentions.findIndex((mention) => mention.name === name);
  const next = mentions[index + 1];
  const following = text.slice(mentions[index].end, next?.start);
  const own = isRow && (next ? withoutJoint(following) : following.trim());
  return own || withoutJoint(stripInlineSkillMentions(text, mentions));
}

/** Replaces only $ARGUMENTS, since a $1 in a skill's instructions usually belongs to a script. */
export const fillSkillArguments = (instructions: string, args: string): string =>
  instructions.replaceAll("$ARGUMENTS", () => args);

/** The text that is sent if a message contains only the names of skills. */
export function buildSkillPlaceholderText(names: readonly string[]): string {
  if (names.length === 0) return "";
  const comma = names.length > 2 ? "," : "";
  const list = names.length === 1 ? names[0] : `${names.slice(0, -1).join(", ")}${comma} and ${names.at(-1)}`;
  return `Apply the ${list} skill${names.length > 1 ? "s" : ""}.`;
}
