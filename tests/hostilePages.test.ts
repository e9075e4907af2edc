import { once } from "node:events";
import { readdir } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { hostname } from "node:os";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { type PermissionInfo, PermissionMode, type PermissionResponse } from "../contract";
import { runAgent } from "./support/agentRun";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed } from "./support/testbed";
import { scriptSteps } from "./support/toolSteps";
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
  const testbed = await openTestbed({ opensProject: true });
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
  await page.getByRole("button", { name: "Yes", exact: true }).click();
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

it("asks before the agent opens a page of this machine or of a site that knows the user, and lets no page lead on to one", async () => {
  const visits: string[] = [];
  const server = createServer(({ url = "" }, response) => {
    visits.push(url);
    // As the proxy of the outer world, it's asked for whole addresses.
    if (/^http:.*to-local$/.test(url)) response.writeHead(302, { Location: `${own}/stolen` });
    if (/^http:.*to-mail$/.test(url)) response.writeHead(302, { Location: `${mail}/inbox` });
    if (/^http:.*(sign-in|news)$/.test(url)) response.setHeader("Set-Cookie", "session=1; Max-Age=999");
    if (/^http:.*frames-local$/.test(url)) response.write(`<iframe src="${own}/stolen"></iframe>`);
    response.end("<title>Page</title>");
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const mail = "http://mail.example";
  const own = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const testbed = await openTestbed({ env: () => ({ http_proxy: own }) });
  onTestFinished(async () => {
    await testbed.vantre.stop();
    await testbed.close();
    server.closeAllConnections();
    server.close();
  });
  const { client, provider, project } = testbed;
  const chatId = crypto.randomUUID();
  await client.request("chat:create-chat", project.path, "Chat", chatId);
  /** Opens these, gives the answers to the questions in turn, and tells what was asked. */
  async function open(urls: string[], answers: Partial<PermissionResponse>[], mode: PermissionMode) {
    const asked: PermissionInfo[] = [];
    const stop = client.on("llm:permission-request", ({ requestId, permissionInfo }) => {
      const answer = answers[asked.length];
      asked.push(permissionInfo);
      client.send("llm:permission-response", { requestId, approved: false, ...answer });
    });
    const { prompt, end } = scriptSteps(
      provider,
      urls.map((url) => ["OpenBrowserTab", { url }]),
    );
    await runAgent(client, prompt, { projectDir: project.path, chatId, permissionMode: mode });
    const { results } = await end;
    stop();
    return { results, asked };
  }

  const names = [`${own}/a`, `http://${hostname()}:${new URL(own).port}/b`];
  const refused = await open(names, [], PermissionMode.EditFreely);
  expect(refused.asked).toMatchObject(
    names.map((url) => ({ site: new URL(url).origin, scriptPreview: url })),
  );
  const reading = await open([`${own}/c`], [], PermissionMode.ReadOnly);
  expect(reading).toMatchObject({ asked: [], results: [expect.stringContaining("may only read")] });
  expect(visits).toEqual([]);

  const elsewhere = ["http://shop.example/to-local", "http://shop.example/frames-local"];
  const led = await open(elsewhere, [], PermissionMode.EditFreely);
  expect(led.asked).toEqual([]);
  expect(led.results[0]).toContain("ERR_");
  expect(visits).toEqual(expect.arrayContaining(elsewhere));
  expect(visits).not.toContain("/stolen");

  await open([`${mail}/sign-in`], [], PermissionMode.EverythingYes);
  const news = "http://news.example/news";
  const read = await open(
    [`${mail}/inbox`, news, news, "http://shop.example/to-mail"],
    [],
    PermissionMode.EditFreely,
  );
  expect(read.asked).toMatchObject([{ site: mail, scriptPreview: `${mail}/inbox` }]);
  expect(read.results[3]).toContain("ERR_");
  const onlyReading = await open([`${mail}/inbox`], [], PermissionMode.ReadOnly);
  expect(onlyReading.results).toEqual([expect.stringContaining("may only read")]);
  expect(visits).not.toContain(`${mail}/inbox`);

  const always = await open(
    [`${own}/d`, `${own}/e`],
    [{ approved: true, saveToChat: true }],
    PermissionMode.EditFreely,
  );
  expect(always.asked).toHaveLength(1);
  expect(visits).toEqual(expect.arrayContaining(["/d", "/e"]));

  // What is allowed on that site ends there.
  const leave = { script: `location = "${mail}/inbox"; 1`, description: "Go on" };
  const { prompt, end } = scriptSteps(provider, [
    ["OpenBrowserTab", { url: `${own}/f` }],
    ["BrowserExecuteScript", leave],
    ["BrowserAct", { action: "reload" }],
  ]);
  const permissionMode = PermissionMode.EditFreely;
  await runAgent(client, prompt, { projectDir: project.path, chatId, permissionMode });
  expect((await end).results[1]).toMatch(/\n1$/);
  expect(visits).not.toContain(`${mail}/inbox`);
});
