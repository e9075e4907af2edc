import { homedir } from "node:os";
import { findDanger } from "../agent/commands/findDanger";

/**
 * Judges a command that the user runs from a chat with one click. It asks for the administrator's password
 * in the terminal, in front of the user, so that alone is no reason to refuse it.
 */
export function checkSafety(command: string, project: string | null): { safe: boolean; reason?: string } {
  const reason = findDanger(command.replace(/\bsudo\s+/g, ""), project ?? homedir());
  return reason ? { safe: false, reason } : { safe: true };
}
