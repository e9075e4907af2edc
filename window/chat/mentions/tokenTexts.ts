/** How the fields of a mention are written into its token, and read back. */

const escapeWith = (pattern: RegExp) => (text: string) => text.replace(pattern, "\\$&");

export const escapeCommitTokenField = (text: string): string =>
  escapeWith(/[\\|}]/g)(text).replace(/[\r\n]+/g, " ");

/** The name of an MCP resource stands in square brackets, its server and address in round ones. */
export const escapeMcpTokenName = escapeWith(/[\\[\]]/g);
export const escapeMcpTokenField = escapeWith(/[\\()]/g);

export const unescapeTokenField = (text: string): string => text.replace(/\\(.)/g, "$1");

/** Shortens a label to one line that a token can carry. */
export function clampTokenLabel(text: string, max = 60): string {
  const label = text
    .replace(/[}\r\n]/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return label.length > max ? `${label.slice(0, max - 1)}…` : label;
}
