/** The last "@" that starts a mention. An "@" before a bracket belongs to a finished mention. */
function findMentionStart(text: string): number {
  for (let at = text.length - 1; at >= 0; at--) {
    at = text.lastIndexOf("@", at);
    if (at < 0) break;
    if ((at === 0 || /[\s}]/.test(text[at - 1])) && !/[[{]/.test(text[at + 1])) return at;
  }
  return -1;
}

/**
 * The text between the "@" and the caret, or null if no mention is being typed. `text` ends at the caret. The names of
 * files can have spaces, so only the files tell where a mention ends.
 */
export function getMentionQuery(text: string): string | null {
  const start = findMentionStart(text);
  const query = text.slice(start + 1);
  return start < 0 || /^ |[\n@]/.test(query) ? null : query;
}
