/** The line around a code block in Markdown. It's longer than any in the text, so that the text can't end the block. */
export const fenceFor = (text: string): string =>
  "`".repeat(Math.max(2, ...(text.match(/`+/g) ?? []).map(({ length }) => length)) + 1);
