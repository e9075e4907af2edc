import { raise } from "../../bridge";

const HEREDOC = /(?<!<)<<-?\s*["'\\]?\w/;

/** Whether a line ends within quotes, so that the next one belongs to it as it stands. */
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
 * The commands of a terminal block: stretches without blank lines and comments. Text that runs over lines
 * would lose its own blank lines and indents, so such a block is one command.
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

/** Hands the commands to the terminal, which decides whether they may run, and tells of each that does. */
export function runInTerminal(code: string, onRun?: () => void): void {
  for (const cmd of splitTerminalCommands(code, window.hostAPI?.platform ?? "darwin"))
    raise("vantre-terminal-execute", { cmd, onRun });
}
