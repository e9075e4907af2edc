/** One program call of a shell line: its words without quotes, redirections among them. */
export interface CommandPart {
  words: string[];
  /** the indexes of words that send output to a file */
  writes: number[];
}

export interface ReadCommand {
  parts: CommandPart[];
  /** the first thing in the line that would run or read something unseen */
  substitution?: string;
  /** holds something that isn't followed here, so a shell may find other calls in it than these parts */
  isUnclear: boolean;
}

interface HereDocument {
  end: string;
  literal: boolean;
  tabs: boolean;
}

const REDIRECTION = /&>>?|<<<|<>|<&|>&|>\||>>?|</y;
const DOCUMENT_START = /<<(-?)[ \t]*(["']?|\\)(\w+)\2(?=[\s;&|<>()]|$)/y;
const SIMPLE_VARIABLE = /\$\{\w+\}/y;

/**
 * Reads a shell line far enough to tell which programs it calls, as a shell would split it: by quotes,
 * operators, redirections and here-documents.
 */
export function readCommand(text: string): ReadCommand {
  const parts: CommandPart[] = [];
  const documents: HereDocument[] = [];
  let part: CommandPart = { words: [], writes: [] };
  let word: string | null = null;
  let hasQuotes = false;
  /** the operator that waits for the name of its file */
  let writing: { operator: string; index: number } | undefined;
  let substitution: string | undefined;
  let isUnclear = false;
  let at = 0;

  const matchHere = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at;
    return pattern.exec(text);
  };
  const add = (characters: string) => {
    word = (word ?? "") + characters;
  };
  const endWord = () => {
    if (word === null) return;
    part.words.push(word);
    if (writing) {
      const { operator, index } = writing;
      const target =
        part.words.length - 1 > index ? word : word.slice(word.indexOf(operator) + operator.length);
      if (target) {
        if (!isHarmlessTarget(operator, target)) part.writes.push(index);
        writing = undefined;
      }
    }
    word = null;
    hasQuotes = false;
  };
  const endPart = () => {
    endWord();
    if (part.words.length) parts.push(part);
    part = { words: [], writes: [] };
    if (writing) isUnclear = true;
    writing = undefined;
  };

  /** Looks at a dollar sign or backtick at the present place. */
  const readExpansion = () => {
    if (text.startsWith("$(", at)) substitution ??= "$(…)";
    else if (text[at] === "`") substitution ??= "`…`";
    else if (text.startsWith("$[", at) || (text.startsWith("${", at) && !matchHere(SIMPLE_VARIABLE)))
      isUnclear = true;
  };

  function readQuoted(quote: string, escapes: RegExp | undefined): void {
    add("");
    hasQuotes = true;
    for (at++; at < text.length && text[at] !== quote; at++) {
      if (text[at] === "\\" && escapes?.test(text[at + 1] ?? "")) at++;
      else if (quote === '"') readExpansion();
      add(text[at] ?? "");
    }
    if (at >= text.length) isUnclear = true;
  }

  function readRedirection(operator: string): void {
    // A number right before it is the stream that it redirects.
    if (word !== null && (hasQuotes || !/^\d+$/.test(word))) endWord();
    if (operator.includes(">")) writing = { operator, index: part.words.length };
    add(operator);
    at += operator.length - 1;
  }

  function readDocumentStart(): void {
    const start = matchHere(DOCUMENT_START);
    if (!start) {
      isUnclear = true;
      return add(text[at]);
    }
    const [whole, dash, quote, end] = start;
    documents.push({ end, literal: quote !== "", tabs: dash === "-" });
    endWord();
    add(whole);
    endWord();
    at += whole.length - 1;
  }

  /** Here-documents begin after the line that names them. */
  function skipDocuments(): void {
    for (const { end, literal, tabs } of documents.splice(0))
      while (at < text.length) {
        const lineEnd = text.indexOf("\n", at + 1);
        const next = lineEnd < 0 ? text.length : lineEnd;
        const line = text.slice(at + 1, next);
        if (!literal) {
          for (at++; at < next; at++) {
            if (text[at] === "\\") at++;
            else readExpansion();
          }
          // The shell joins such a line with the next one.
          if (at > next) isUnclear = true;
        }
        at = next;
        if ((tabs ? line.replace(/^\t+/, "") : line) === end) break;
      }
  }

  for (; at < text.length; at++) {
    const character = text[at];
    const redirection = matchHere(REDIRECTION)?.[0];
    if (character === "\\") {
      if (text[at + 1] !== "\n") {
        add(text[at + 1] ?? "");
        hasQuotes = true;
      }
      at++;
    } else if (character === "'") readQuoted("'", undefined);
    else if (character === '"') readQuoted('"', /["\\$`\n]/);
    else if (text.startsWith("$'", at)) {
      at++;
      readQuoted("'", /./s);
    } else if (character === "#" && word === null) {
      const lineEnd = text.indexOf("\n", at);
      at = (lineEnd < 0 ? text.length : lineEnd) - 1;
    } else if (character === " " || character === "\t") endWord();
    else if (character === "\n") {
      endPart();
      skipDocuments();
    } else if (/^[<>]\(/.test(text.slice(at, at + 2))) {
      substitution ??= `${character}(…)`;
      endPart();
    } else if (text.startsWith("<<", at) && redirection !== "<<<") readDocumentStart();
    else if (redirection) readRedirection(redirection);
    else if (/[;&|()]/.test(character)) {
      // Arithmetic, in which the shell reads all of these signs in another way.
      if (text.startsWith("((", at)) isUnclear = true;
      endPart();
    } else {
      readExpansion();
      add(character);
    }
  }
  endPart();
  return { parts, substitution, isUnclear };
}

const isHarmlessTarget = (operator: string, target: string): boolean =>
  /^\/dev\/(null|stdout|stderr)$/.test(target) || (operator === ">&" && /^(\d+-?|-)$/.test(target));
