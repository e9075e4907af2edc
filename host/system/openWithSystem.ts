import { startProgram } from "./startProgram";

/** Opens an address, a file or a folder with the program that the system has for it. */
export async function openWithSystem(target: string): Promise<void> {
  if (target.startsWith("-")) throw new Error(`"${target}" would be taken for an option.`);
  if (process.platform === "darwin") return startProgram("open", [target]);
  if (process.platform === "win32") return startProgram("rundll32", ["url.dll,FileProtocolHandler", target]);
  return startProgram("xdg-open", [target]);
}
