/**
 * Makes one POSIX shell word: `it's` becomes `'it'\''s'`.
 */
export const shellQuote = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;
