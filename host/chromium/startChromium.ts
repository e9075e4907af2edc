import type { Readable, Writable } from "node:stream";
import type { Protocol } from "devtools-protocol";
import { spawn } from "../system/spawn";
import { findBrowser } from "./findBrowser";
import { commonFlags } from "./flags";
import { type Connection, connect, type Session } from "./protocol";

const START_LIMIT_MS = 60_000;
const END_LIMIT_MS = 5_000;

export interface ChromiumOptions {
  /** A folder that no other browser uses, since a running browser locks its profile. */
  profileDir: string;
  flags?: string[];
  executable?: string | null;
}

export interface ChromiumPage extends Session {
  targetId: string;
  close(): Promise<void>;
}

export interface Chromium extends Connection {
  pid: number | undefined;
  /** Opens a page in its own window. In a shared window, the browser could treat the page as hidden. */
  openPage(target: Protocol.Target.CreateTargetRequest): Promise<ChromiumPage>;
  /** Whether `openPage` made this page. Waits for calls of `openPage` that are still running. */
  isOurs(targetId: string): Promise<boolean>;
  /** Ends the browser, and resolves when its process is gone and its profile can be used again. */
  end(): Promise<void>;
}

/**
 * Starts a browser without visible windows.
 *
 * The host controls it over a pipe, which other programs can't reach. When the host dies, the browser ends too.
 */
export async function startChromium(options: ChromiumOptions): Promise<Chromium> {
  const { profileDir, flags = [], executable = findBrowser() } = options;
  if (!executable) throw new Error("No Chromium, Chrome, Edge or Brave is installed.");
  const headless = [
    "--headless",
    "--remote-debugging-pipe",
    "--no-startup-window",
    // Turns off an animated sign-in button. The browser would keep drawing it, though nobody sees it.
    "--disable-signin-promo-on-avatar-pill-for-testing",
  ];
  const child = spawn(executable, [...headless, ...commonFlags(executable, profileDir), ...flags], {
    // Ctrl+C in the terminal would otherwise end the browser at once, while the user is still asked whether to quit.
    detached: process.platform !== "win32",
    stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
  });
  let lastWords = "";
  child.stderr?.on("data", (chunk) => {
    lastWords = `${lastWords}${chunk}`.slice(-500);
  });
  const exited = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.on("error", (error) => {
      lastWords = error.message;
      resolve();
    });
  });
  const toBrowser = child.stdio[3] as Writable;
  const fromBrowser = child.stdio[4] as Readable;
  const connection = connect(toBrowser, fromBrowser);
  // Closes the pipe, since child processes of the browser may still hold it open.
  void exited.then(() => fromBrowser.destroy());

  async function end() {
    toBrowser.destroy();
    const overdue = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
    await exited;
    clearTimeout(overdue);
  }

  const created = new Set<Promise<Protocol.Target.CreateTargetResponse>>();

  async function isOurs(targetId: string): Promise<boolean> {
    const ours = await Promise.allSettled(created);
    return ours.some((page) => page.status === "fulfilled" && page.value.targetId === targetId);
  }

  async function openPage(target: Protocol.Target.CreateTargetRequest): Promise<ChromiumPage> {
    const creating = connection.send("Target.createTarget", { newWindow: true, ...target });
    created.add(creating);
    const { targetId } = await creating;
    const { sessionId } = await connection.send("Target.attachToTarget", { targetId, flatten: true });
    const session = connection.session(sessionId);
    void session.ended.then(() => created.delete(creating));
    async function close() {
      // Fails only if the page is already closed.
      await connection.send("Target.closeTarget", { targetId }).catch(() => {});
      await session.ended;
    }
    return { ...session, targetId, close };
  }

  const overdue = setTimeout(end, START_LIMIT_MS);
  try {
    await connection.send("Browser.getVersion");
  } catch {
    await end();
    const reason = lastWords
      .trim()
      .split("\n")
      .at(-1)
      ?.replace(/^\[[^\]]*\] */, "");
    throw new Error(`The browser ${executable} didn't start. ${reason}`.trim());
  } finally {
    clearTimeout(overdue);
  }
  return { ...connection, pid: child.pid, openPage, isOurs, end };
}
