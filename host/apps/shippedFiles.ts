import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { writeLauncher } from "../agent/commands/writeLauncher";

// `../../` is the program's folder, both from this source file and from the built one.
const shipped = (path: string) => fileURLToPath(new URL(`../../apps/${path}`, import.meta.url));

export const APP_PRELOAD = shipped("preload.cjs");

/**
 * Writes the command that packs apps. Returns variables that lead an agent's shell to the command and to a template.
 */
export async function appBuildingVariables(dataDir: string): Promise<Record<string, string>> {
  const packer = join(dataDir, "bin", "pack-app");
  await writeLauncher(packer, [fileURLToPath(new URL("./packCommand.js", import.meta.url))]);
  return { VANTRE_APP_KIT: shipped("kit"), VANTRE_APP_PACK: packer };
}
