import { type MentionToken, tokenizeMentions } from "../../chat";
import { appendedContextSections, stripAppendedContextSections } from "../../context";
import { keepMentionedPaths } from "./fileMentionContext";

const MENTIONS_OF_SECTION: Record<string, MentionToken["type"]> = {
  "File Selection References": "coderef",
  "MCP Resource Context": "mcp",
  "Terminal Output": "terminal",
};

/** The content that belongs to one mention. It never contains the start of another one. */
const CONTENT = /<file-selection[^<>]*\/>|<(?:file-selection|mcp-resource|terminal-output)[^<]*<\/[a-z-]+>/g;

const tokensOf = (text: string): MentionToken[] => tokenizeMentions(text).map(({ token }) => token);

/** What a message carries for the model besides its text, without the contents of removed mentions. */
export function keptContext(stored: string, edited: string): string {
  const before = tokensOf(stripAppendedContextSections(stored));
  const after = tokensOf(edited);
  const keep = (section: string): string => {
    const heading = section.slice(section.indexOf("[") + 1, section.indexOf("]"));
    // Selected files aren't mentioned in the text, so editing the text doesn't remove them.
    if (heading === "Selected Files") return section;
    const type = MENTIONS_OF_SECTION[heading];
    if (!type)
      return keepMentionedPaths(
        section,
        after.filter((token) => "kind" in token),
      );
    const idsOf = (tokens: readonly MentionToken[]) => [
      ...new Set(tokens.filter((token) => token.type === type).map((token) => JSON.stringify(token))),
    ];
    return keepContents(section, idsOf(before), idsOf(after));
  };
  return appendedContextSections(stored).map(keep).join("");
}

/**
 * Keeps the contents of the remaining mentions. Contents and mentions are matched by their order. If there
 * isn't one content for each mention, the section stays whole if no mention was removed, and goes otherwise.
 */
function keepContents(section: string, before: readonly string[], after: readonly string[]): string {
  const contents = section.match(CONTENT) ?? [];
  if (contents.length !== before.length) return before.every((id) => after.includes(id)) ? section : "";
  const kept = after.flatMap((id) => contents[before.indexOf(id)] ?? []);
  const [head, ...rest] = section.split(CONTENT);
  return kept.length > 0 ? head + kept.join("\n\n") + rest.at(-1) : "";
}
