/*
 * Checks `setAutostart` in a temporary configuration folder, with a handmade environment so that
 * the desktop of the machine running the test has no influence.
 */
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { setAutostart } from "./autostart";

it.runIf(process.platform === "linux")(
  "starts with a desktop only, and is switched off from anywhere",
  async () => {
    const XDG_CONFIG_HOME = await mkdtemp(join(tmpdir(), "vantre-"));
    onTestFinished(() => rm(XDG_CONFIG_HOME, { recursive: true, maxRetries: 10 }));
    const folder = join(XDG_CONFIG_HOME, "autostart");
    // The `$` first becomes `\$`, and then `\\$` because backslashes are doubled after the
    // escaping. The `%` becomes `%%`.
    const command = ["node", "/my apps/100%/$main.js"];

    expect(await setAutostart(true, command, { XDG_CONFIG_HOME })).toBe(false);
    expect(await setAutostart(true, command, { XDG_CONFIG_HOME, DISPLAY: ":0" })).toBe(true);
    expect(await readFile(join(folder, "vantre.desktop"), "utf8")).toContain(
      String.raw`Exec="node" "/my apps/100%%/\\$main.js"`,
    );
    // Works without a display, since the entry is removed before the desktop is checked.
    expect(await setAutostart(false, command, { XDG_CONFIG_HOME })).toBe(false);
    expect(await readdir(folder)).toEqual([]);
  },
);
