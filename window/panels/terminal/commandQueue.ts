import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";

/** Shows the terminal; answers whether it can take a command. */
type Prepare = () => Promise<boolean>;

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
 * The commands of a reply's Run button, in their order. Those of one block arrive in one go; each may count on
 * the ones before it, so after a refusal the rest is dropped.
 */
export function createCommandQueue(): (cmd: string, prepare: Prepare) => void {
  let last = Promise.resolve();
  let block: string[] | undefined;

  async function run(commands: string[], prepare: Prepare): Promise<void> {
    const allowed: string[] = [];
    for (const cmd of commands) {
      if (!(await mayRun(cmd))) break;
      allowed.push(cmd);
    }
    if (allowed.length === 0 || !(await prepare())) return;
    // Sent one by one, the second would be typed into the program that the first has started.
    const cmd = allowed.join("\n");
    window.dispatchEvent(new CustomEvent("vantre-terminal-write", { detail: { cmd } }));
  }

  return (cmd, prepare) => {
    if (!cmd?.trim()) return;
    if (block) return void block.push(cmd);
    const commands = [cmd];
    block = commands;
    queueMicrotask(() => {
      block = undefined;
    });
    last = last
      .then(() => run(commands, prepare))
      .catch((error) => logger.error(LogCategory.TERMINAL, "A command couldn't be run: {}", error));
  };
}
