import { spawn } from "node:child_process";
import { findBrowser } from "./findBrowser";

/** A browser that can't show anything ends within this time. */
const EARLY_END_MS = 5000;

/**
 * Shows an address in a window of its own, or in the default browser when no suitable one is installed.
 * The browser keeps its profile in `profileDir`, since drafts and unsaved text live there.
 */
export async function openAppWindow(address: string, profileDir: string): Promise<void> {
  const browser = findBrowser();
  if (!browser) return openDefaultBrowser(address);
  const flags = [
    `--app=${address}`,
    `--user-data-dir=${profileDir}`,
    "--no-first-run",
    "--no-default-browser-check",
    // Work goes on in windows that nobody looks at.
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    "--disable-backgrounding-occluded-windows",
  ];
  // These browsers don't start at all for root with their sandbox.
  if (process.getuid?.() === 0) flags.push("--no-sandbox");
  await start(browser, flags).catch(() => openDefaultBrowser(address));
}

export function openDefaultBrowser(address: string): Promise<void> {
  if (process.platform === "darwin") return start("open", [address]);
  if (process.platform === "win32") return start("rundll32", ["url.dll,FileProtocolHandler", address]);
  return start("xdg-open", [address]);
}

/** Resolves when the program runs on or has done its work; it outlives this one. */
function start(command: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { detached: true, stdio: "ignore" });
    const timer = setTimeout(resolve, EARLY_END_MS).unref();
    child.on("error", reject);
    child.on("exit", (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error(`${command} ended with ${code}.`));
    });
    child.unref();
  });
}
