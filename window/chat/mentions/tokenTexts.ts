/** Escapes and reads the fields of a mention's token. */

const escapeWith = (pattern: RegExp) => (text: string) => text.replace(pattern, "\\$&");

export const escapeCommitTokenField = (text: string): string =>
  escapeWith(/[\\|}]/g)(text).replace(/[\r\n]+/g, " ");

/** In a token, an MCP resource's name is in square brackets, and its server and address are in round ones. */
export const escapeMcpTokenName = escapeWith(/[\\[\]]/g);
export const escapeMcpTokenField = escapeWith(/[\\()]/g);

export const unescapeTokenField = (text: string): string => text.replace(/\\(.)/g, "$1");

/** Shortens a label to a single line that a token can contain. */
export function clampTokenLabel(text: string, max = 60): string {
  const label = text
    .replace(/[}\r\n]/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return label.length > max ? `${label.slice(0, max - 1)}…` : label;
}
