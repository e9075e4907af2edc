import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { writeLauncher } from "../agent/commands/writeLauncher";

// `../../` is the program's folder, both from this source file and from the built one.
const shipped = (path: string) => fileURLToPath(new URL(`../../apps/${path}`, import.meta.url));

export const APP_PRELOAD = shipped("preload.cjs");

/**
 * Agents can build apps for the user. This function writes the command with which an agent packs an app into one file.
 * It returns environment variables for the agent's shell, which contain the paths of this command and of a template for
 * apps.
 */
export async function appBuildingVariables(dataDir: string): Promise<Record<string, string>> {
  const packer = join(dataDir, "bin", "pack-app");
  await writeLauncher(packer, [fileURLToPath(new URL("./packCommand.js", import.meta.url))]);
  return { VANTRE_APP_KIT: shipped("kit"), VANTRE_APP_PACK: packer };
}
