/** The last "@" that begins a mention. One before "[" belongs to a mention that is complete. */
function findMentionStart(text: string): number {
  for (let at = text.length - 1; at >= 0; at--) {
    at = text.lastIndexOf("@", at);
    if (at < 0) break;
    if ((at === 0 || /[\s}]/.test(text[at - 1])) && text[at + 1] !== "[") return at;
  }
  return -1;
}

/** What the user has typed behind the "@" before the caret, where this text ends; null when that is no mention. */
export function getMentionQuery(text: string): string | null {
  const start = findMentionStart(text);
  const query = text.slice(start + 1);
  return start < 0 || /[ \n@]/.test(query) ? null : query;
}
