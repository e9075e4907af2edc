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
  const { parts, substitution } = readCommand(command);
  return !substitution && parts.length > 0 && parts.every((part) => isCovered(part, grants));
}

/**
 * The grants that a chosen scope gives: one for each program that the scope names. Without a scope
 * exactly this command is allowed.
 */
export function grantsOfScope(command: string, scope: string | undefined): string[] {
  const { parts } = readCommand(command);
  if (!scope?.trim()) return parts.map(({ words }) => plainWords(words).join(" "));
  let left = plainWords([scope]);
  const grants: string[] = [];
  for (const { words } of parts) {
    const plain = plainWords(words);
    let count = 0;
    while (count < plain.length && left[count]?.replace(/[;&|]+$/, "") === plain[count]) count++;
    if (count === 0) break;
    grants.push(plain.slice(0, count).join(" "));
    left = left.slice(count);
    if (/^[;&|]+$/.test(left[0] ?? "")) left.shift();
    if (!left.length) break;
  }
  return grants;
}
