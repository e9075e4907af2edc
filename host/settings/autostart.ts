import { mkdir, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../storage/replaceFile";

/**
 * Sets whether the program starts when the user logs in, and returns whether it will. This works only on Linux
 * desktops.
 */
export async function setAutostart(
  enabled: boolean,
  command: string[],
  env: NodeJS.ProcessEnv = process.env,
): Promise<boolean> {
  const folder = join(env.XDG_CONFIG_HOME || join(homedir(), ".config"), "autostart");
  const entry = join(folder, "vantre.desktop");
  if (!enabled) {
    await rm(entry, { force: true });
    return false;
  }
  if (process.platform !== "linux" || !(env.XDG_CURRENT_DESKTOP || env.DISPLAY || env.WAYLAND_DISPLAY))
    return false;
  await mkdir(folder, { recursive: true });
  await replaceFile(
    entry,
    `[Desktop Entry]\nType=Application\nName=Vantre\nExec=${command.map(quote).join(" ")}\nTerminal=false\n`,
  );
  return true;
}

/**
 * Quotes an argument for the "Exec" line of a .desktop file. In this line, backslashes are read twice, and "%" begins a
 * placeholder.
 */
const quote = (argument: string) =>
  `"${argument
    .replace(/[\\"`$]/g, "\\$&")
    .replaceAll("\\", "\\\\")
    .replaceAll("%", "%%")}"`;
