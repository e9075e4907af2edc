import { homedir } from "node:os";
import { findDanger } from "../agent/commands/findDanger";

/**
 * A chat can show a command with a button that runs it in a terminal. This checks whether the command could do harm.
 * `sudo` alone doesn't make a command unsafe, since it asks the user for a password.
 */
export function checkSafety(command: string, project: string | null): { safe: boolean; reason?: string } {
  const reason = findDanger(
    command.replace(/\bsudo\s+(-[CDghpRTu]\s+\S+\s+|-\S+\s+)*/g, ""),
    project ?? homedir(),
  );
  return reason ? { safe: false, reason } : { safe: true };
}
