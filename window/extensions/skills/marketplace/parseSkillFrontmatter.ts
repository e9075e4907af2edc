/**
 * Splits the text of a skill into its head and body, using regular expressions instead of a YAML
 * parser. Unknown keys are skipped, and a text without a closed head comes back whole as the body.
 */
const TEXT_KEYS = ["name", "description", "version", "license", "author"] as const;

export type SkillFrontmatter = Partial<Record<(typeof TEXT_KEYS)[number], string>> & {
  allowedTools?: string[];
};

const unquoted = (value: string) => value.trim().replace(/^(["'])(.*)\1$/s, "$2");

function toolsOf(first: string, further: string[]): string[] {
  const inline = /^\[(.*)\]$/.exec(first)?.[1].split(",") ?? [first];
  const listed = further.flatMap((line) => /^\s*-\s+(.*)/.exec(line)?.[1] ?? []);
  return [...inline, ...listed].map(unquoted).filter(Boolean);
}

/** A tolerant parser for previews. It shows what it can read, even if the host would reject the file. */
export function parseSkillFrontmatter(text: string): { frontmatter: SkillFrontmatter; body: string } {
  const [whole = "", head = ""] = /^---\r?\n([\s\S]*?)\r?\n---/.exec(text) ?? [];
  const frontmatter: SkillFrontmatter = {};
  // Splits only before a line that starts with a key, so indented lines and list items stay with
  // the key above them.
  for (const entry of head.split(/\r?\n(?=[a-z][\w-]*:)/i)) {
    const [line, ...further] = entry.split(/\r?\n/);
    const [, key, written = ""] = /^([a-z][\w-]*):(.*)/i.exec(line) ?? [];
    // Drops a block marker such as `>` or `|-`. Both styles end up as one line, because the line
    // breaks are replaced by spaces below.
    const first = /^[|>][+-]?$/.test(written.trim()) ? "" : written.trim();
    const textKey = TEXT_KEYS.find((known) => known === key);
    const value = [unquoted(first), ...further].join(" ").replace(/\s+/g, " ").trim();
    if (textKey && value) frontmatter[textKey] = value;
    if (key === "allowed-tools" || key === "allowedTools") frontmatter.allowedTools = toolsOf(first, further);
  }
  return { frontmatter, body: text.slice(whole.length).trim() };
}
