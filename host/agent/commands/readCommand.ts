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
}

const HARMLESS_TARGET = /^(\d|-|\/dev\/(null|stdout|stderr))$/;

/**
 * Reads a shell line far enough to tell which programs it calls, as a shell would split it: by quotes,
 * operators, redirections and here-documents.
 */
export function readCommand(text: string): ReadCommand {
  const parts: CommandPart[] = [];
  const documents: { end: string; literal: boolean; tabs: boolean }[] = [];
  let part: CommandPart = { words: [], writes: [] };
  let word: string | null = null;
  let substitution: string | undefined;
  let at = 0;

  const add = (characters: string) => {
    word = (word ?? "") + characters;
  };
  const endWord = () => {
    if (word !== null) part.words.push(word);
    word = null;
  };
  const endPart = () => {
    endWord();
    part.writes = part.words.flatMap((word, index) => {
      const redirection = word.match(/^(?:\d*|&)(>>?)[|&]?(.*)$/);
      const target = redirection && (redirection[2] || part.words[index + 1] || "");
      return redirection && !HARMLESS_TARGET.test(target as string) ? [index] : [];
    });
    if (part.words.length) parts.push(part);
    part = { words: [], writes: [] };
  };
  /** Reads `$(`, a backtick or nothing at the present place. */
  const findSubstitution = () => {
    if (text.startsWith("$(", at)) substitution ??= "$(…)";
    else if (text[at] === "`") substitution ??= "`…`";
  };

  function readQuoted(quote: string): void {
    add("");
    for (at++; at < text.length && text[at] !== quote; at++) {
      if (quote === '"') {
        if (text[at] === "\\" && /["\\$`\n]/.test(text[at + 1] ?? "")) at++;
        else findSubstitution();
      }
      add(text[at]);
    }
  }

  function readDocumentStart(): void {
    const start = text.slice(at).match(/^<<(-?)[ \t]*(?:(["'])(.*?)\2|\\?([^\s;&|<>()]+))/);
    if (!start) return add("<<");
    const [whole, dash, quote, quoted, bare] = start;
    documents.push({
      end: quoted ?? bare,
      literal: Boolean(quote) || whole.includes("\\"),
      tabs: dash === "-",
    });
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
        if (!literal)
          for (at++; at < next; at++) {
            if (text[at] === "\\") at++;
            else findSubstitution();
          }
        at = next;
        if ((tabs ? line.replace(/^\t+/, "") : line) === end) break;
      }
  }

  for (; at < text.length; at++) {
    const character = text[at];
    const next = text[at + 1];
    if (character === "\\") {
      if (next !== "\n") add(next ?? "");
      at++;
    } else if (character === "'" || character === '"') readQuoted(character);
    else if (character === "#" && word === null) {
      const lineEnd = text.indexOf("\n", at);
      at = (lineEnd < 0 ? text.length : lineEnd) - 1;
    } else if (character === " " || character === "\t") endWord();
    else if (character === "\n") {
      endPart();
      skipDocuments();
    } else if (text.startsWith("<<<", at)) {
      add("<<<");
      at += 2;
    } else if (text.startsWith("<<", at)) readDocumentStart();
    else if (character === "<" || character === ">") {
      if (next === "(") substitution ??= `${character}(…)`;
      if (word !== null && !/^\d*$/.test(word) && !/^(?:\d*|&)>$/.test(word)) endWord();
      add(character);
    } else if (character === "&" && (next === ">" || /[<>]$/.test(word ?? ""))) {
      if (next === ">") endWord();
      add(character);
    } else if (character === "|" && /(^|\d)>$/.test(word ?? "")) add(character);
    else if (/[;&|()]/.test(character)) endPart();
    else {
      findSubstitution();
      add(character);
    }
  }
  endPart();
  return { parts, substitution };
}
