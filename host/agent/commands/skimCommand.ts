/** One call of a program, split into words. Quotes are removed. Redirections such as `2>errors.txt` are words too. */
interface CommandPart {
  words: string[];
  /** where it begins in the text */
  start: number;
  /** all separators between it and the part before, such as `&&` or `|` and a line end */
  separatorBefore: string;
}

export interface SkimmedCommand {
  parts: CommandPart[];
  /** the form of the first substitution, such as `$(…)`; a substitution can run a command that isn't in `parts` */
  substitution?: string;
}

interface HereDocument {
  end: string;
  literal: boolean;
  tabs: boolean;
}

const REDIRECTION = /&>>?|<<<|<>|<&|>&|>\||>>?|</y;
const DOCUMENT_START = /<<(-?)[ \t]*(["']?|\\)(\w+)\2(?=[\s;&|<>()]|$)/y;

/**
 * Finds the programs that a command line calls. This is only a rough reading, so it doesn't decide what may run without
 * asking the user. `readCommand` does that.
 */
export function skimCommand(text: string): SkimmedCommand {
  const parts: CommandPart[] = [];
  const documents: HereDocument[] = [];
  let part: CommandPart = { words: [], start: 0, separatorBefore: "" };
  let word: string | null = null;
  let hasQuotes = false;
  let substitution: string | undefined;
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
    word = null;
    hasQuotes = false;
  };
  const endPart = (separator = "") => {
    endWord();
    if (part.words.length) {
      parts.push(part);
      part = { words: [], start: at, separatorBefore: "" };
    }
    part.separatorBefore += separator;
  };

  const readExpansion = () => {
    if (text.startsWith("$(", at)) substitution ??= "$(…)";
    else if (text[at] === "`") substitution ??= "`…`";
  };

  function readQuoted(quote: string, escapes: RegExp | undefined): void {
    add("");
    hasQuotes = true;
    for (at++; at < text.length && text[at] !== quote; at++) {
      if (text[at] === "\\" && escapes?.test(text[at + 1] ?? "")) at++;
      else if (quote === '"') readExpansion();
      add(text[at] ?? "");
    }
  }

  function readRedirection(operator: string): void {
    // A number right before the operator, as in `2>`, is the redirected stream.
    if (word !== null && (hasQuotes || !/^\d+$/.test(word))) endWord();
    add(operator);
    at += operator.length - 1;
  }

  function readDocumentStart(): void {
    const start = matchHere(DOCUMENT_START);
    if (!start) return add(text[at]);
    const [whole, dash, quote, end] = start;
    documents.push({ end, literal: quote !== "", tabs: dash === "-" });
    endWord();
    add(whole);
    endWord();
    at += whole.length - 1;
  }

  /** Skips the text of here-documents. It begins after the line that names them. */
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
        }
        at = next;
        if ((tabs ? line.replace(/^\t+/, "") : line) === end) break;
      }
  }

  for (; at < text.length; at++) {
    const character = text[at];
    if (word === null && !part.words.length) part.start = at;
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
      endPart(character);
      skipDocuments();
    } else if (/^[<>]\(/.test(text.slice(at, at + 2))) {
      substitution ??= `${character}(…)`;
      endPart();
    } else if (text.startsWith("<<", at) && redirection !== "<<<") readDocumentStart();
    else if (redirection) readRedirection(redirection);
    else if (/[;&|()]/.test(character)) endPart(character);
    else {
      readExpansion();
      add(character);
    }
  }
  endPart();
  return { parts, substitution };
}
