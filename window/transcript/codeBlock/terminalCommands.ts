import { raise } from "../../bridge";

const HEREDOC = /(?<!<)<<-?\s*["'\\]?\w/;

/** Whether a quote is still open at the end of these lines, so that the next line belongs to the same text. */
function hasOpenQuotes(lines: readonly string[]): boolean {
  let quote = "";
  for (const line of lines) {
    if (!quote && line.trim().startsWith("#")) continue;
    for (let at = 0; at < line.length; at++) {
      if (line[at] === "\\" && quote !== "'") at++;
      else if (quote) quote = line[at] === quote ? "" : quote;
      else if (line[at] === '"' || line[at] === "'") quote = line[at];
    }
    if (quote) return true;
  }
  return false;
}

const PROMPT = /^\s*\$ /;

/** In a block whose first command stands after a prompt, "$ ", the lines without one are output, and aren't run. */
function withoutPrompts(lines: string[]): string[] {
  if (!PROMPT.test(lines.find((line) => line.trim() && !line.trim().startsWith("#")) ?? "")) return lines;
  const commands: string[] = [];
  for (const line of lines) {
    const goesOn =
      commands.at(-1)?.endsWith("\\") || HEREDOC.test(commands.join("\n")) || hasOpenQuotes(commands);
    if (goesOn || PROMPT.test(line)) commands.push(line.replace(PROMPT, ""));
  }
  return commands;
}

/**
 * Splits a terminal block into commands at blank lines and comments. A block with a quoted text over several
 * lines stays one command, since splitting would take blank lines and indents out of that text.
 */
export function splitTerminalCommands(code: string, platform: string): string[] {
  const lines = withoutPrompts(code.split(/\r?\n/));
  const isWhole = HEREDOC.test(code) || hasOpenQuotes(lines);
  const commands = isWhole
    ? [lines.join("\n")]
    : lines
        .map((line) => line.trim())
        .map((line) => (line.startsWith("#") ? "" : line))
        .join("\n")
        .split(/\n{2,}/)
        .map((command) => command.trim());
  return commands
    .filter((command) => command.trim())
    .map((command) => (platform === "win32" ? command.replaceAll("\n", "\r\n") : command));
}

/** Has the terminal run the commands if they are allowed. `onRun` is called for each that runs. */
export function runInTerminal(code: string, onRun?: () => void): void {
  for (const cmd of splitTerminalCommands(code, window.hostAPI?.platform ?? "darwin"))
    raise("vantre-terminal-execute", { cmd, onRun });
}
