import { randomBytes } from "node:crypto";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { findBrowser } from "../chromium/findBrowser";
import { prepareAppWindow } from "./prepareAppWindow";

/**
 * Vantre's first window after the program's start. Its browser starts while the host is still loading, to save time.
 */
export interface EarlyWindow {
  /** the path of the address that the window opens first; it works only once */
  once: string;
  /** resolves to the window's id once `becomes` has set it */
  windowId: Promise<string>;
  /**
   * Called when the host can serve the page that the window shows. Sets the window's id. Resolves to true if the window
   * has opened.
   */
  becomes(windowId: string): Promise<boolean>;
  /** Resolves when the window's browser process has ended, usually because the user closed the window. */
  closed: Promise<void>;
}

const SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** Opens the first window while the host is still starting. Returns null if no suitable browser is installed. */
export async function openEarlyWindow(server: Server, dataDir: string): Promise<EarlyWindow | null> {
  if (!findBrowser()) return null;
  const once = randomBytes(24).toString("base64url");
  const { port } = server.address() as AddressInfo;
  const open = await prepareAppWindow(`http://127.0.0.1:${port}/${once}`, join(dataDir, "browser"), "first");

  const browser = new AbortController();
  // If the host ends during its start, it also ends the browser, so that no dead window stays.
  const endBrowser = () => browser.abort();
  const exit = () => process.exit(1);
  process.once("exit", endBrowser);
  for (const signal of SIGNALS) process.once(signal, exit);
  let close = () => {};
  const closed = new Promise<void>((resolve) => {
    close = resolve;
  });
  const opening = open(browser.signal, close).then(
    () => true,
    () => false,
  );
  let tell = (_windowId: string) => {};
  const windowId = new Promise<string>((resolve) => {
    tell = resolve;
  });
  return {
    once,
    windowId,
    closed,
    becomes: (id) => {
      process.off("exit", endBrowser);
      for (const signal of SIGNALS) process.off(signal, exit);
      tell(id);
      return opening;
    },
  };
}
