const APPENDED_SECTION =
  /\n\n---\n\[(?:File Mention Context|MCP Resource Context|File Selection References|Terminal Output)\]/;

/** What the user typed, without the context that the composer put behind it. */
export function stripAppendedContextSections(text: string): string {
  const at = text.search(APPENDED_SECTION);
  return at < 0 ? text : text.slice(0, at).trim();
}

/** That context, each section with its heading. */
export const appendedContextSections = (text: string): string[] =>
  text.split(new RegExp(`(?=${APPENDED_SECTION.source})`)).filter((part) => APPENDED_SECTION.test(part));

/** Of a command only what the user typed; the rest is its expansion. */
export const slashCommandFirstParagraph = (text: string): string =>
  text.startsWith("/") ? text.split("\n\n", 1)[0] : text;
