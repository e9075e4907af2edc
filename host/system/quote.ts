/** A text as one word of a shell line. */
export const shellQuote = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`;
