/**
 * Matches `"one argument"`, `--folder="one argument"` or `/home/me/"My Files"`. Quotes elsewhere belong to the text, as
 * in JSON.
 */
const QUOTED = /^([^\s"']*[=/])?(["'])(.*?)\2(?=\s|$)/s;

/** Returns a line's first argument without its quotes, and also as it was typed. */
export function firstArgument(text: string): { argument: string; typed: string } {
  const [typed, start = "", , inner] = QUOTED.exec(text) ?? [];
  if (typed !== undefined) return { argument: start + inner, typed };
  const [word] = text.split(/\s/, 1);
  return { argument: word, typed: word };
}

/** Splits a text at blanks outside of quotes. */
export function argumentsIn(text: string): string[] {
  const args: string[] = [];
  for (let rest = text.trim(); rest; ) {
    const { argument, typed } = firstArgument(rest);
    args.push(argument);
    rest = rest.slice(typed.length).trimStart();
  }
  return args;
}
