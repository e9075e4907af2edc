/** The skill's own text, without the instructions that the tool puts around it. */
export function extractSkillBody(output: string): string {
  const opening = /<skill_content\b[^>]*>/.exec(output);
  const end = output.lastIndexOf("</skill_content>");
  if (!opening || end < 0) return output;
  return output
    .slice(opening.index + opening[0].length, end)
    .trim()
    .replace(/^ACTIVE: this skill is loaded[\s\S]*?(?=\n# |\n\s*\n)/, "")
    .replace(/\n*IMPORTANT: The skill is now loaded[\s\S]*$/, "")
    .trim();
}
