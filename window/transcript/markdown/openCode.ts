interface OpenCode {
  language: string;
  code: string;
}

/** The block of code that a text consists of, as long as its end hasn't come. */
export function readOpenCode(text: string): OpenCode | undefined {
  const [, opening, marks, language] = /^((`{3,}|~{3,})[ \t]*([^\s`]*)[^\n`]*\n)/.exec(text) ?? [];
  if (!marks) return undefined;
  const code = text.slice(opening.length);
  const isClosed = new RegExp(`^[ \\t]*${marks}${marks[0]}*[ \\t]*$`, "m").test(code);
  return isClosed ? undefined : { language, code: code.replace(/\n$/, "") };
}
