import { type MentionToken, tokenizeMentions } from "../../chat";
import { appendedContextSections, stripAppendedContextSections } from "../../context";
import { keepMentionedPaths } from "./fileMentionContext";

const MENTIONS_OF_SECTION: Record<string, MentionToken["type"]> = {
  "File Selection References": "coderef",
  "MCP Resource Context": "mcp",
  "Terminal Output": "terminal",
};

const tokensOf = (text: string): MentionToken[] => tokenizeMentions(text).map(({ token }) => token);

/**
 * What goes behind an edited text, so that the mentions it still has mean what they meant. Nothing that the
 * user took out is sent again: captured output can't be told apart, so its section needs all of its mentions.
 */
export function keptContext(stored: string, edited: string): string {
  const before = tokensOf(stripAppendedContextSections(stored));
  const after = tokensOf(edited);
  const kept = new Set(after.map((token) => JSON.stringify(token)));
  const keep = (section: string): string => {
    const type = MENTIONS_OF_SECTION[section.slice(section.indexOf("[") + 1, section.indexOf("]"))];
    if (!type)
      return keepMentionedPaths(
        section,
        after.filter((token) => "kind" in token),
      );
    const own = before.filter((token) => token.type === type);
    return own.length > 0 && own.every((token) => kept.has(JSON.stringify(token))) ? section : "";
  };
  return appendedContextSections(stored).map(keep).join("");
}
