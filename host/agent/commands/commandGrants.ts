import { type Call, readCommand } from "./readCommand";

/** Words as the user saw them: separated by one blank. */
const plainWords = (text: string): string => text.trim().split(/\s+/).join(" ");

const covers = (grant: Call, { words, toBeNamed }: Call): boolean =>
  grant.words.length >= toBeNamed &&
  grant.words.every(({ meaning }, index) => words[index]?.meaning === meaning);

/** Whether all of a command is understood, and each of its calls was allowed by its first words. */
export function isCommandGranted(command: string, grants: string[]): boolean {
  const calls = readCommand(command);
  if (!calls?.length) return false;
  const granted = grants.map(readCommand).flatMap((grant) => (grant?.length === 1 ? grant : []));
  return calls.every((call) => granted.some((grant) => covers(grant, call)));
}

/**
 * The grants that a chosen scope gives: one for each program that the scope names. Without a scope
 * exactly this command is allowed. What isn't understood can't be allowed for later.
 */
export function grantsOfScope(command: string, scope: string | undefined): string[] {
  const begin = scope?.trim() ? beginOfCommand(command, scope) : command;
  const calls = readCommand(begin.replace(/\s(&&|\|\|?)$/, "")) ?? readCommand(command) ?? [];
  return calls.map(({ words }) => words.map(({ source }) => source).join(" "));
}

/**
 * The part of the command that the user chose. The scope is its first words without quotes, so it can't be
 * read by itself. One that fits nowhere stands for the whole command, which allows the least.
 */
function beginOfCommand(command: string, scope: string): string {
  const chosen = plainWords(scope);
  let shown = "";
  let quote = "";
  for (let at = 0; at <= command.length; at++) {
    const character = command[at] ?? "";
    if (!quote && /^\s?$/.test(character) && plainWords(shown) === chosen) return command.slice(0, at);
    if (character === "\\") shown += command[++at] ?? "";
    else if (character === quote) quote = "";
    else if (!quote && (character === "'" || character === '"')) quote = character;
    else shown += character;
  }
  return command;
}
