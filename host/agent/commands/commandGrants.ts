import { type CommandPart, readCommand } from "./readCommand";

/** Words as the user saw and allowed them: without quotes, separated by blanks. */
const plainWords = (words: string[]): string[] => words.join(" ").split(/\s+/).filter(Boolean);

const startsWith = (words: string[], start: string[]): boolean =>
  start.length > 0 && start.every((word, index) => words[index] === word);

function isCovered({ words, writes }: CommandPart, grants: string[]): boolean {
  const plain = plainWords(words);
  return grants.some((grant) => {
    const start = plainWords([grant]);
    return startsWith(plain, start) && writes.every((index) => index < start.length);
  });
}

/** Whether every program that a command calls was allowed, each by its first words. */
export function isCommandGranted(command: string, grants: string[]): boolean {
  const { parts, substitution, isUnclear } = readCommand(command);
  return !substitution && !isUnclear && parts.length > 0 && parts.every((part) => isCovered(part, grants));
}

/**
 * The grants that a chosen scope gives: one for each program that the scope names. Without a scope
 * exactly this command is allowed.
 */
export function grantsOfScope(command: string, scope: string | undefined): string[] {
  const { parts } = readCommand(scope?.trim() ? beginOfCommand(command, scope) : command);
  return parts.map(({ words }) => plainWords(words).join(" "));
}

/**
 * The part of the command that the user chose. The scope is its first words without quotes, so it can't be
 * read by itself. One that fits nowhere stands for the whole command, which allows the least.
 */
function beginOfCommand(command: string, scope: string): string {
  const chosen = plainWords([scope]).join(" ");
  let shown = "";
  let quote = "";
  for (let at = 0; at <= command.length; at++) {
    const character = command[at] ?? "";
    if (!quote && /^\s?$/.test(character) && plainWords([shown]).join(" ") === chosen)
      return command.slice(0, at);
    if (character === "\\") shown += command[++at] ?? "";
    else if (character === quote) quote = "";
    else if (!quote && (character === "'" || character === '"')) quote = character;
    else shown += character;
  }
  return command;
}
