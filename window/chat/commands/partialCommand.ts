/**
 * Finds the slash command before the cursor and its position. At the beginning of the text, it can be the name of an
 * MCP server's prompt, such as "/server/prompt".
 */
export function getPartialCommandAtCursor(
  text: string,
  cursor: number,
): { partial: string; startIndex: number } | null {
  if (cursor < 0 || cursor > text.length) return null;
  const partial = /(?<=^\s*)\/[\w./:-]*$|(?<=\s)\/[\w-]*$/.exec(text.slice(0, cursor));
  if (!partial || !/^\/([a-z]|$)/i.test(text.slice(partial.index))) return null;
  return { partial: partial[0], startIndex: partial.index };
}
