const APPENDED_SECTION =
  /\n\n---\n\[(?:File Mention Context|MCP Resource Context|File Selection References|Selected Files|Terminal Output)\]/;

/** What the user typed, without the context that the composer put behind it. */
export function stripAppendedContextSections(text: string): string {
  const at = text.search(APPENDED_SECTION);
  return at < 0 ? text : text.slice(0, at);
}

/** That context, each section with its heading. */
export const appendedContextSections = (text: string): string[] =>
  text.split(new RegExp(`(?=${APPENDED_SECTION.source})`)).filter((part) => APPENDED_SECTION.test(part));
