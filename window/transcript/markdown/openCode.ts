interface OpenCode {
  language: string;
  code: string;
}

/** Reads a text that is one fenced block of code without an end; returns nothing for any other text. */
export function readOpenCode(text: string): OpenCode | undefined {
  const [, opening, marks, language] = /^((`{3,}|~{3,})[ \t]*([^\s`]*)[^\n`]*\n)/.exec(text) ?? [];
  if (!marks) return undefined;
  const code = text.slice(opening.length);
  const isClosed = new RegExp(`^[ \\t]*${marks}${marks[0]}*[ \\t]*$`, "m").test(code);
  return isClosed ? undefined : { language, code: code.replace(/\n$/, "") };
}
