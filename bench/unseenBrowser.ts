import { execFile } from "node:child_process";
import { openSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { Socket } from "node:net";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { promisify } from "node:util";
import { findBrowser } from "../host/chromium/findBrowser";
import { connect } from "../host/chromium/protocol";
import { barePage } from "./barePage";

const SILENCE_MS = 100;

/** A program for VANTRE_BROWSER: the browser without a screen, and a way to the page that it is started with. */
export async function unseenBrowser(folder: string) {
  const at = (name: string) => join(folder, name);
  await promisify(execFile)("mkfifo", [at("in"), at("out")]);
  await writeFile(
    at("browser"),
    `#!/bin/sh
exec "${findBrowser()}" --headless --window-size=1280,800 --remote-debugging-pipe "$@" 3<"${at("in")}" 4>"${at("out")}"`,
    { mode: 0o700 },
  );
  // Each in one direction only, or it would take what is meant for the other end.
  const toBrowser = new Socket({ fd: openSync(at("in"), "r+"), readable: false, writable: true });
  const fromBrowser = new Socket({ fd: openSync(at("out"), "r+"), readable: true, writable: false });
  const connection = connect(toBrowser, fromBrowser);
  return {
    program: at("browser"),
    /** once it has come to an address with this part */
    async pageAt(part: string) {
      for (;;) {
        const { targetInfos } = await connection.send("Target.getTargets");
        const found = targetInfos.find(({ type, url }) => type === "page" && url.includes(part));
        if (found) {
          const { targetId } = found;
          const { sessionId } = await connection.send("Target.attachToTarget", { targetId, flatten: true });
          const page = barePage(connection.session(sessionId));
          // What it's asked on its way from one address to the next is never answered.
          if (await Promise.race([page.run("true").catch(() => false), sleep(SILENCE_MS)])) return page;
        }
        await sleep(5);
      }
    },
    async end() {
      // The browser can be gone before it has answered.
      await Promise.race([connection.send("Browser.close"), sleep(1000)]);
      for (const pipe of [toBrowser, fromBrowser]) pipe.destroy();
    },
  };
}
