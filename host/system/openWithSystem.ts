import { normalize } from "node:path";
import { spawn } from "./spawn";
import { startProgram } from "./startProgram";

export async function openWithSystem(target: string): Promise<void> {
  if (target.startsWith("-")) throw new Error(`"${target}" would be taken for an option.`);
  if (process.platform === "darwin") return startProgram("open", [target]);
  if (process.platform !== "win32") return startProgram("xdg-open", [target]);
  // Web addresses go to `rundll32`, since Explorer misreads some of them. Paths go to Explorer, since `rundll32` fails
  // if a path has letters that the system's language doesn't use.
  if (/^https?:/i.test(target)) return startProgram("rundll32", ["url.dll,FileProtocolHandler", target]);
  return askExplorer(target);
}

/**
 * Opens a path in Windows Explorer. Explorer needs backslashes, and quotes around the path but not around `option`. Its
 * exit code is ignored, since it's 1 even after a success.
 */
export const askExplorer = (path: string, option = ""): Promise<void> =>
  new Promise((resolve, reject) => {
    const options = { detached: true, stdio: "ignore", windowsVerbatimArguments: true } as const;
    spawn("explorer", [`${option}"${normalize(path)}"`], options)
      .once("spawn", resolve)
      .once("error", reject)
      .unref();
  });
