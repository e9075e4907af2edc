import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { writeLauncher } from "../agent/commands/writeLauncher";

// This file lies two folders deep in the program, whether it's built or not.
const shipped = (path: string) => fileURLToPath(new URL(`../../apps/${path}`, import.meta.url));

export const APP_PRELOAD = shipped("preload.cjs");

/** Writes the command that packs apps. Answers the variables by which an agent's shell finds it and the template. */
export async function appBuildingVariables(dataDir: string): Promise<Record<string, string>> {
  const packer = join(dataDir, "bin", "pack-app");
  await writeLauncher(packer, [fileURLToPath(new URL("./packCommand.js", import.meta.url))]);
  return { VANTRE_APP_KIT: shipped("kit"), VANTRE_APP_PACK: packer };
}
