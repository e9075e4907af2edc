/** A word of a command, or the operator of a redirection to or from a file. */
export interface Word {
  source: string;
  /** the word without its quotes; `SPECIAL` marks what isn't plain text */
  meaning: string;
}

/** One call of a program, without redirections to `/dev/null` or to another stream. */
export interface Call {
  words: Word[];
  /** the index of the program's name in `words`; assignments such as `CI=1` come before it, and so does `npx` */
  program: number;
  /**
   * The user can allow only exactly this call, and not all calls that begin like it. The reason may be that it writes
   * to a file.
   */
  isFixed: boolean;
  separatorBefore: string;
}

/**
 * Stands in a `meaning` before each part that isn't plain text. The characters after it say what the part is:
 * - `~`: the home folder
 * - `*`: a file pattern
 * - `${`: a variable, or `"{` if it's in quotes
 * - `=`: an assignment
 * - anything else: the operator of a redirection
 */
export const SPECIAL = "\0";

// biome-ignore lint/suspicious/noControlCharactersInRegex: bash itself uses some control characters
const CONTROL = /[\0-\x08\x0b-\x1f\x7f]/;
/**
 * Spaces, comments, and backslashes that continue a line. A backslash without a space before it isn't accepted: from
 * `&\` and an `&` on the next line, bash makes `&&`.
 */
const BLANKS = /(?:[ \t]+(?:\\\n)*)*(?:#[^\n]*)?/y;
const SEPARATOR = /&&|\|\||[|;&\n]/y;
const REDIRECTION = /&>>?|\d*(?:>>|>&|>|<)/y;
const WORD_END = /[ \t\n;&|<>]|$/y;
const LETTERS = /[\w@%+=:,./^!#\]\u0080-\uffff-]+/y;
const ESCAPED = /\\([^\n])/y;
const SINGLE_QUOTED = /'([^']*)'/y;
const QUOTED_LETTERS = /([^"\\$`]+)|\\(["\\$`])|(\\[^\n])|(\$)(?=")/y;
const VARIABLE = /\$(?:([A-Za-z]\w*|\?)|\{([A-Za-z]\w*)\})/y;
const PATTERN = /[*?[]/y;

const names = (list: string) => new Set(list.split(/\s+/));
const KEYWORDS = names(
  "! ]] case coproc do done elif else esac fi for function if in select then time until while",
);
/** The shell's own commands that can run their arguments, or change what the commands after them mean. */
const MIGHTY_BUILTINS = names(`alias bg bind break builtin caller command compgen complete compopt continue
  declare dirs disown enable eval exec export fc fg getopts hash help history jobs let local logout mapfile
  popd printf pushd read readarray readonly return set shift shopt suspend test times trap typeset
  ulimit umask unalias unset wait`);

/**
 * Returns the calls of a simple command line, or null for any other line.
 *
 * The result decides what may run without asking the user, so each line must be read exactly as bash reads it.
 */
export function readCommand(line: string): Call[] | null {
  if (CONTROL.test(line)) return null;
  let at = 0;
  const take = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at;
    const found = pattern.exec(line);
    if (found) at = pattern.lastIndex;
    return found;
  };
  const sees = (pattern: RegExp): boolean => {
    pattern.lastIndex = at;
    return pattern.test(line);
  };

  function readVariable(kind: '"' | "$"): string | undefined {
    const found = take(VARIABLE);
    return found ? `${SPECIAL}${kind}{${found[1] ?? found[2]}}` : undefined;
  }

  function readDoubleQuoted(): string | undefined {
    let meaning = "";
    while (!take(/"/y)) {
      const piece = take(QUOTED_LETTERS)?.slice(1).join("") ?? readVariable('"');
      if (piece === undefined) return undefined;
      meaning += piece;
    }
    return meaning;
  }

  function readPiece(): string | undefined {
    if (take(/"/y)) return readDoubleQuoted();
    if (take(/~/y)) return `${SPECIAL}~`;
    const pattern = take(PATTERN);
    if (pattern) return `${SPECIAL}*${pattern[0]}`;
    return take(LETTERS)?.[0] ?? (take(ESCAPED) ?? take(SINGLE_QUOTED))?.[1] ?? readVariable("$");
  }

  function readWord(): Word | undefined {
    const start = at;
    let meaning = "";
    do {
      const piece = readPiece();
      if (piece === undefined) return undefined;
      meaning += piece;
    } while (!sees(WORD_END));
    return { source: line.slice(start, at), meaning };
  }

  function readCall(separatorBefore: string): Call | undefined {
    const words: Word[] = [];
    let program = -1;
    let isFixed = false;
    for (; at < line.length && (sees(REDIRECTION) || !sees(SEPARATOR)); take(BLANKS)) {
      const sign = take(REDIRECTION)?.[0];
      if (sign) take(/[ \t]*/y);
      const word = line[at] === "#" ? undefined : readWord();
      if (!word) return undefined;
      if (sign) {
        // After `>&` only a digit is accepted, since the shell may expand any other word twice, which gives it another
        // meaning.
        if (program < 0 || (sign.endsWith("&") && !/^\d$/.test(word.source))) return undefined;
        if (!sign.endsWith("&") && word.meaning !== "/dev/null") {
          words.push({ source: sign, meaning: SPECIAL + sign }, word);
          isFixed = true;
        }
      } else if (program >= 0) words.push(word);
      else if (/^[A-Za-z_]\w*\+?=/.test(word.source))
        words.push({ ...word, meaning: `${SPECIAL}=${word.meaning}` });
      else program = words.push(word) - 1;
    }
    if (program === 0 && hasTimeLimit(words)) words.splice(0, 2);
    if (words[program]?.meaning === "npx" && /^\w/.test(words[program + 1]?.meaning)) program++;
    const name = words[program]?.meaning;
    if (!name || KEYWORDS.has(name) || mayBeSeveral(name)) return undefined;
    return { words, program, isFixed: isFixed || MIGHTY_BUILTINS.has(name), separatorBefore };
  }

  const calls: Call[] = [];
  let separator = "";
  for (take(BLANKS); at < line.length; take(BLANKS)) {
    if (take(/\n/y)) continue;
    const call = readCall(separator);
    if (!call) return null;
    calls.push(call);
    separator = take(SEPARATOR)?.[0] ?? "";
  }
  return ["&&", "||", "|"].includes(separator) ? null : calls;
}

/**
 * Whether a call begins with a time limit, as in `timeout 60 npm test`. Calls such as `timeout 60 cd` aren't accepted,
 * since `timeout` can't run the shell's own commands.
 */
const hasTimeLimit = ([first, time, program]: Word[]): boolean =>
  first.meaning === "timeout" &&
  /^\d+[smh]?$/.test(time?.meaning) &&
  program !== undefined &&
  !/^(cd|source|\.|-.*)$/s.test(program.meaning);

/** Whether the shell can turn this word into several, as it does with file patterns and unquoted variables. */
const mayBeSeveral = (meaning: string): boolean =>
  meaning.includes(`${SPECIAL}*`) || meaning.includes(`${SPECIAL}$`);
