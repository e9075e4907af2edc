const APPENDED_SECTION =
  /\n\n---\n\[(?:File Mention Context|MCP Resource Context|File Selection References|Selected Files|Terminal Output)\]/;

/** The text that the user typed, without the context sections that the composer added after it. */
export function stripAppendedContextSections(text: string): string {
  const at = text.search(APPENDED_SECTION);
  return at < 0 ? text : text.slice(0, at);
}

/** The context sections that the composer added after the user's text, each with its heading. */
export const appendedContextSections = (text: string): string[] =>
  text.split(new RegExp(`(?=${APPENDED_SECTION.source})`)).filter((part) => APPENDED_SECTION.test(part));
