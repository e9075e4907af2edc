import { formatNumber, i18n } from "../../i18n";

interface CommandTokens {
  tokens: string[];
  /** says which file a command writes a text into, and how long that is */
  summary?: string;
}

const HEREDOC = /^([^\n]+?)(?<!<)<<-?\s*["']?\w+["']?\s*([\s\S]*)$/;

/** The words of a command, as the user picks among them. A text that goes into the command isn't one. */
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

/** Before these signs a backslash goes away, by the quote around them. Before others it stays, as in Windows paths. */
const ESCAPED: Record<string, RegExp> = { "": /./s, '"': /["\\$`]/, "'": /(?!)/ };

/** An open quote at the end belongs to the last word. */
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

/** The title and the text of an issue stay whole, also without quotes. */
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

/** What fits into the box of one word. */
const SHOWN_WORD_LENGTH = 24;

/**
 * Whether the words tell less than the command does: nobody should allow what wasn't shown. Without its quotes,
 * `rm '*'` would look like `rm *`.
 */
export const hidesPartOfCommand = (command: string, tokens: readonly string[]): boolean =>
  command.trim() !== tokens.join(" ") || tokens.some((token) => token.length > SHOWN_WORD_LENGTH);
