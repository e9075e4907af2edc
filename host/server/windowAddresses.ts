import { randomBytes } from "node:crypto";
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { EarlyWindow } from "../windows/earlyWindow";

export type WindowAddresses = ReturnType<typeof createWindowAddresses>;

/**
 * The secret addresses of the page that all of Vantre's windows show. Only a browser that knows one can call the host.
 */
export function createWindowAddresses(server: Server, earlyWindow: EarlyWindow | null) {
  const { port } = server.address() as AddressInfo;
  const origin = `http://127.0.0.1:${port}`;
  const base = `/${randomBytes(24).toString("base64url")}/`;
  const unused = new Map<string, string | Promise<string>>();
  if (earlyWindow) unused.set(earlyWindow.once, earlyWindow.windowId);
  return {
    port,
    origin,
    /** the secret path of the page and its socket */
    base,
    /** the full address of the page */
    whole: `${origin}${base}`,
    /**
     * Makes an address that works only once. It's written into a file from which the browser opens it. After that,
     * nobody can use the file to reach the host.
     */
    forOnce(windowId: string): string {
      const once = randomBytes(24).toString("base64url");
      unused.set(once, windowId);
      return `${origin}/${once}`;
    },
    /** Returns which window a one-time address is for. After that, the address isn't valid any more. */
    redeem(once: string): string | Promise<string> | undefined {
      const windowId = unused.get(once);
      unused.delete(once);
      return windowId;
    },
  };
}
