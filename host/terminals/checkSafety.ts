import { homedir } from "node:os";
import { findDanger } from "../agent/commands/findDanger";

/**
 * Checks a command from a chat that the user runs with one click. `sudo` doesn't make a command unsafe, since it asks
 * for a password.
 */
export function checkSafety(command: string, project: string | null): { safe: boolean; reason?: string } {
  const reason = findDanger(
    command.replace(/\bsudo\s+(-[CDghpRTu]\s+\S+\s+|-\S+\s+)*/g, ""),
    project ?? homedir(),
  );
  return reason ? { safe: false, reason } : { safe: true };
}
