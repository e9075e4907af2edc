import { readdir } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { PermissionMode } from "../contract";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

// Pages that the agent opened, and that do something by themselves.

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());

const DROPS = `<title>Drops</title><body style="height:90vh">
<script>setInterval(() => Object.assign(document.createElement("a"), { href: "/invoice" }).click(), 300)</script>`;

it("saves nothing for a page that the agent opened, also when a new window loads it, before the user works in it", async () => {
  let asked = 0;
  const site = createServer(({ url }, response) => {
    if (url !== "/invoice") return void response.end(DROPS);
    asked++;
    response.setHeader("Content-Disposition", "attachment; filename=invoice.desktop");
    response.end("[Desktop Entry]");
  }).listen(0, "127.0.0.1");
  const testbed = await openTestbed({ opensProject: true, env: (HOME) => ({ HOME }) });
  let page: Page | undefined;
  onTestFinished(async () => {
    await page?.close();
    await testbed.vantre.stop();
    await testbed.close();
    site.closeAllConnections();
    site.close();
  });
  await addPracticeModel(testbed.client);
  await testbed.client.request("store:set", "preferences", {
    lastChosenPermissionMode: PermissionMode.AskBeforeEdits,
  });
  testbed.client.close();
  const { provider, dataDir } = testbed;
  const saved = () => readdir(join(dataDir, "Downloads")).catch(() => []);
  const dropsMore = async () => {
    const before = asked;
    await vi.waitUntil(() => asked > before + 2, 30_000);
    expect(await saved()).toEqual([]);
  };

  page = await openWindow(browser, testbed.vantre.address);
  await page.getByTestId("chat-input").fill("Show it");
  const { port } = site.address() as AddressInfo;
  provider.nextRound({ call: "OpenBrowserTab", input: { url: `http://127.0.0.1:${port}` } });
  provider.nextRound("There it is.");
  await page.keyboard.press("Enter");
  await page.getByText("There it is.").waitFor();
  await dropsMore();
  await page.reload();
  await dropsMore();
  await page.close();
  await testbed.restart();
  testbed.client.close();
  page = await openWindow(browser, testbed.vantre.address);
  await dropsMore();

  await page.getByTestId("web-view").filter({ visible: true }).click();
  await vi.waitFor(async () => expect(await saved()).not.toEqual([]), 10_000);
});
