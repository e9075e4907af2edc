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

/**
 * Splits a terminal block into commands at blank lines and comments. A block with a quoted text over several
 * lines stays one command, since splitting would take blank lines and indents out of that text.
 */
export function splitTerminalCommands(code: string, platform: string): string[] {
  const lines = code.split(/\r?\n/);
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
