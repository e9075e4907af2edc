import { formatNumber, i18n } from "../../i18n";

interface CommandTokens {
  tokens: string[];
  /** the file into which the command writes a text, and the text's length */
  summary?: string;
}

const HEREDOC = /^([^\n]+?)(?<!<)<<-?\s*["']?\w+["']?\s*([\s\S]*)$/;

/** The words of a command that are shown to the user. Text that goes into the command is left out. */
export function tokenizeCommandForPermission(command: string): CommandTokens {
  const [, before, rest] = HEREDOC.exec(command) ?? [];
  if (before === undefined) return { tokens: mergeIssueCreateFlagValues(splitShellWords(command)) };
  const fileMatch = />>?[ \t]*(\S+)/.exec(before)?.[1];
  return {
    tokens: before.trim().split(/\s+/).filter(Boolean),
    ...(fileMatch && {
      summary: i18n.t("chat:toolCall.bash.writeToSummary", {
        fileMatch,
        count: formatNumber(rest.length),
      }),
    }),
  };
}

/** The characters before which a backslash is removed, by the quote around them. In "C:\dir" it stays. */
const ESCAPED: Record<string, RegExp> = { "": /./s, '"': /["\\$`]/, "'": /(?!)/ };

/** Splits a command at blanks outside of quotes. If a quote isn't closed, the rest belongs to the last word. */
function splitShellWords(command: string): string[] {
  const words: string[] = [];
  let word = "";
  let quote = "";
  for (let at = 0; at < command.length; at++) {
    const character = command[at];
    if (character === "\\" && ESCAPED[quote].test(command[at + 1] ?? "")) word += command[++at];
    else if (quote ? character === quote : character === '"' || character === "'")
      quote = quote ? "" : character;
    else if (!quote && /\s/.test(character)) {
      words.push(word);
      word = "";
    } else word += character;
  }
  return [...words, word].filter(Boolean);
}

const isCommandFlag = (token: string): boolean => /^(?:--.+|-[a-z]+)$/is.test(token);

const TEXT_FLAGS = ["--title", "-t", "--body", "-b"];

/** Keeps the title and the body of `gh issue create` as one word each, even without quotes. */
function mergeIssueCreateFlagValues(tokens: string[]): string[] {
  if (tokens.slice(0, 3).join(" ") !== "gh issue create") return tokens;
  const merged = tokens.slice(0, 3);
  for (let at = 3; at < tokens.length; at++) {
    merged.push(tokens[at]);
    if (!TEXT_FLAGS.includes(tokens[at])) continue;
    const next = tokens.findIndex((token, place) => place > at && isCommandFlag(token));
    const end = next < 0 ? tokens.length : next;
    if (end > at + 1) merged.push(tokens.slice(at + 1, end).join(" "));
    at = end - 1;
  }
  return merged;
}

/** Longest word that is shown in full, in characters. */
const SHOWN_WORD_LENGTH = 24;

/**
 * Whether the words show less than the whole command, which must then be shown too. For example `rm '*'`
 * would look like `rm *` without its quotes.
 */
export const hidesPartOfCommand = (command: string, tokens: readonly string[]): boolean =>
  command.trim() !== tokens.join(" ") || tokens.some((token) => token.length > SHOWN_WORD_LENGTH);
