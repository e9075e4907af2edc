/*
 * Runs an installed browser against two local servers to check that documents from this machine
 * are refused even if their address doesn't reveal it, and that speculative loading stays off. One
 * server plays a public website and the other a local one, whose requests are recorded in
 * `visits`.
 */
import { once } from "node:events";
import { writeFile } from "node:fs/promises";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { needsProgram } from "../../../tests/support/programs";
import { makeFolder } from "../../../tests/support/vantre";
import { findBrowser } from "../../chromium/findBrowser";
import { createSharedBrowser } from "./sharedBrowser";

// The Chromium in `node_modules` closes the page at its first address, so another one must be installed.
needsProgram("chromium");

/**
 * Port 0 lets the system choose a free port, which is known only after "listening".
 */
async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

it.runIf(process.platform === "linux" && findBrowser())(
  "shows nothing of this machine under a name that only the browser finds here, and loads nothing ahead (chromium)",
  async () => {
    const visits: string[] = [];
    const local = await serve(({ url = "" }, response) => {
      visits.push(url);
      response.end("<title>Local</title>");
    });
    // Asks the browser to fetch a page of the local server at once, without a click.
    const ahead = { prefetch: [{ urls: [`http://${local}/ahead`], eagerness: "immediate" }] };
    const elsewhere = await serve(({ url }, response) => {
      if (url === "/seen") visits.push(url);
      response.setHeader("Content-Type", "text/html");
      // The delay gives a prefetch time to reach the local server before "/seen" is recorded.
      response.end(`<title>Shop</title><script type="speculationrules">${JSON.stringify(ahead)}</script>
        <script>setTimeout(() => fetch("/seen"), 500)</script>`);
    });

    const folder = await makeFolder();
    onTestFinished(folder.remove);
    const program = join(folder.path, "browser");
    const names = `MAP shop.invalid ${elsewhere},MAP turned.invalid ${local}`;
    await writeFile(
      program,
      `#!/bin/sh\nexec "${findBrowser()}" --host-resolver-rules="${names}" --ip-address-space-overrides=${elsewhere}=public "$@"\n`,
      { mode: 0o755 },
    );
    vi.stubEnv("VANTRE_BROWSER", program);
    onTestFinished(() => void vi.unstubAllEnvs());
    const browser = createSharedBrowser({
      profileDir: join(folder.path, "profile"),
      withoutKeys: (text) => text,
      theme: () => "dark",
      onDownload: () => () => {},
    });
    onTestFinished(browser.end);

    const page = await browser.openPage();
    page.actsFreely = false;
    await page.load("http://shop.invalid/");
    // A prefetch would have added "/ahead" to the list, and the comparison would fail.
    await vi.waitFor(() => expect(visits).toEqual(["/seen"]), 10_000);
    // The name gives nothing away, so the refusal has to come from the check of the response.
    await expect(page.load("http://turned.invalid/")).rejects.toThrow("ERR_ACCESS_DENIED");
    // The same address now loads, which shows that the refusal depended on this setting.
    page.actsFreely = true;
    await page.load("http://turned.invalid/");
    await vi.waitFor(() => expect(page.title).toBe("Local"));
  },
);
