import { homedir } from "node:os";
import { findDanger } from "../agent/commands/findDanger";

/**
 * Checks a command that the user runs from a chat with one click. `sudo` alone doesn't make a command unsafe, since the
 * user must then enter their password in the terminal.
 */
export function checkSafety(command: string, project: string | null): { safe: boolean; reason?: string } {
  const reason = findDanger(
    command.replace(/\bsudo\s+(-[CDghpRTu]\s+\S+\s+|-\S+\s+)*/g, ""),
    project ?? homedir(),
  );
  return reason ? { safe: false, reason } : { safe: true };
}
