import { raise } from "../../bridge";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";

/** Shows a terminal, and returns what to run in it first. Returns nothing if none can take a command. */
type Prepare = () => Promise<string[] | undefined>;

interface Command {
  cmd: string;
  /** called when the command has been sent to the terminal */
  onRun?: () => void;
}

async function mayRun(cmd: string): Promise<boolean> {
  const { safe, reason = "unknown reason" } = await window.terminalAPI
    .checkSafety(cmd)
    .catch((error) => ({ safe: false, reason: getErrorMessage(error) }));
  if (safe) return true;
  logger.warn(LogCategory.TERMINAL, "[SAFETY] Blocked terminal Run button command: {}", reason);
  useNotificationQueueStore
    .getState()
    .showTransientError(i18n.t("common:terminal.commandBlocked", { reason }));
  return false;
}

/**
 * Runs the commands of a reply's Run button in order. The commands of one code block are sent together. If
 * one is refused, those after it are dropped, because they may depend on it.
 */
export function createCommandQueue(): (command: Command, prepare: Prepare) => void {
  let last = Promise.resolve();
  let block: Command[] | undefined;

  async function run(commands: Command[], prepare: Prepare): Promise<void> {
    const allowed: Command[] = [];
    for (const command of commands) {
      if (!(await mayRun(command.cmd))) break;
      allowed.push(command);
    }
    const first = allowed.length > 0 && (await prepare());
    if (!first) return;
    // Sent together, or the second command could become input for the program that the first one starts.
    const cmd = [...first, ...allowed.map((command) => command.cmd)].join("\n");
    raise("vantre-terminal-write", { cmd });
    for (const { onRun } of allowed) onRun?.();
  }

  return (command, prepare) => {
    if (!command.cmd?.trim()) return;
    if (block) return void block.push(command);
    const commands = [command];
    block = commands;
    queueMicrotask(() => {
      block = undefined;
    });
    last = last
      .then(() => run(commands, prepare))
      .catch((error) => logger.error(LogCategory.TERMINAL, "A command couldn't be run: {}", error));
  };
}
