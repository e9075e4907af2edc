/*
 * Plays another program on the same machine and checks that it learns nothing and can't pass for
 * the host. The tests look at the command line that the host gives the browser, kill a host and
 * let a stranger listen on its port, or start a host on a copied data folder. What the stranger
 * receives is gathered in a list that the test compares at the end. The last test is about the
 * window itself, when its host ends while it still loads.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { cp, readFile, stat, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { WebSocketServer } from "ws";
import { packFrame } from "../contract/wire";
import { openChatWindow } from "./support/chatWindow";
import { launchBrowser, makeFolder, startVantre } from "./support/vantre";

// Other accounts of the machine can read command lines, take free ports and connect to open ones.

let browser: Browser;
beforeAll(async () => {
  browser = await launchBrowser();
});
afterAll(() => browser?.close());

it("opens a window without its address on a command line", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const at = (name: string) => join(folder.path, name);
  // It runs as long as the test, since a window whose browser has ended counts as closed.
  const wait = `while [ -e "${at("words")}" ]; do sleep 0.1; done`;
  // This script plays the browser: it writes its arguments one per line, which the search for
  // --app= below relies on, then waits until that file is gone. The mode makes it executable.
  await writeFile(at("browser"), `#!/bin/sh\nprintf '%s\\n' "$@" > "${at("words")}"; ${wait}`, {
    mode: 0o700,
  });
  const host = spawn(process.execPath, ["dist/host/main.js", "--data-dir", at("data")], {
    env: { ...process.env, VANTRE_BROWSER: at("browser") },
  });
  onTestFinished(async () => {
    host.kill("SIGKILL");
    await once(host, "exit");
  });
  const words = await vi.waitFor(async () => {
    const text = await readFile(at("words"), "utf8");
    expect(text).toContain("--user-data-dir");
    return text;
  }, 30_000);
  expect(words).not.toMatch(/https?:/);
  const address = /^--app=(.*)$/m.exec(words)?.[1] ?? "";
  // No permission bit for group or others may be set: 0o600 & 0o077 gives 0, while 0o644 & 0o077
  // would give 0o044.
  expect((await stat(fileURLToPath(address))).mode & 0o077).toBe(0);

  const page = await browser.newPage();
  onTestFinished(() => page.close());
  await page.goto(address);
  await page.waitForURL(/^http:.*window=/);
  expect(await page.evaluate(() => window.hostAPI.isFirstWindow())).toBe(true);
  // The local file has led one window to the host; opened again, it must no longer work.
  const again = await browser.newPage();
  onTestFinished(() => again.close());
  await again.goto(address);
  await again.getByText("This address isn't valid, or not any more.").waitFor();
});

it.each([
  ["answers whatever it's asked", true],
  ["never answers", false],
])("tells nothing to a program that has taken the port of a dead host and %s", async (_what, answers) => {
  const { page, vantre, close } = await openChatWindow(browser);
  onTestFinished(close);
  await page.getByTestId("chat-input").waitFor();
  const { port, href } = new URL(page.url());
  await vantre.stop("SIGKILL");
  // Until then, the browser would ask the stranger for what it has begun to load from the host.
  await page.getByText("Vantre doesn't answer").waitFor();

  const heard: string[] = [];
  const stranger = createServer(async (request, response) => {
    // Style sheets count by their path, other requests only if they have a body, so a bare GET for
    // a page or script isn't held against the window.
    if (request.url?.endsWith(".css")) heard.push(request.url);
    for await (const chunk of request) heard.push(String(chunk));
    // The response stays open, which is why the clean-up has to cut the connections as well as
    // close the server.
    if (!answers) return;
    const isScript = request.url?.endsWith(".js");
    response.setHeader("content-type", isScript ? "text/javascript" : "text/html");
    response.end(isScript ? "document.title = 'Taken'" : "<title>Taken</title>");
  });
  // The flag governs HTTP alone; a socket gets a welcome and then a close in both cases.
  const sockets = new WebSocketServer({ server: stranger });
  sockets.on("connection", (socket) => {
    socket.on("message", (data) => heard.push(String(data)));
    socket.send(packFrame({ kind: "welcome", pageIsKnown: false, proof: "" }));
    socket.close(4002);
  });
  stranger.listen(Number(port), "127.0.0.1");
  onTestFinished(() => {
    stranger.closeAllConnections();
    stranger.close();
  });

  // As text, since the test's own compiler would replace the import.
  const importLate = `(() => {
    const { integrity } = JSON.parse(document.querySelector("[type=importmap]").textContent);
    const loaded = performance.getEntriesByType("resource").map(({ name }) => name);
    const scripts = Object.keys(integrity).map((name) => new URL(name, document.baseURI).href);
    return import(scripts.find((name) => !loaded.includes(name))).then(() => "loaded", () => "refused");
  })()`;
  // The script is one that the import map lists with its hash and that isn't loaded yet, so the
  // browser fetches it from the stranger and finds other content. Without an answer the import
  // would not settle, hence the condition.
  if (answers) expect(await page.evaluate(importLate)).toBe("refused");
  await page.getByTestId("chat-input").fill("plum-4711");
  await page.keyboard.press("Enter");
  await page.getByText("Vantre has stopped.").waitFor();
  // What is opened now would bring its own style sheets.
  await page.keyboard.press("Control+,");
  // That nothing was sent can't be waited for, so this gives it half a second to show.
  await page.waitForTimeout(500);
  expect(heard).toEqual([]);
  expect([page.url(), await page.title()]).toEqual([href, expect.not.stringContaining("Taken")]);
});

it("hands a later start over to the host itself only", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const vantre = await startVantre(folder.path);
  const { port } = new URL(vantre.address);
  await vantre.stop("SIGKILL");
  const heard: string[] = [];
  const stranger = createServer((request, response) => {
    heard.push(`${request.method} ${request.url?.split("?")[0]}`);
    response.end(vantre.address);
  }).listen(Number(port), "127.0.0.1");
  onTestFinished(() => void stranger.close());
  await expect(startVantre(folder.path, ["/"])).rejects.toThrow("used by another program");
  // A set, as the question may be repeated; the query is cut off above, so just method and path
  // are compared.
  expect(new Set(heard)).toEqual(new Set(["GET /proof"]));
});

it("hands nothing over from a copy of the data folder to the host of the original", async () => {
  const folder = await makeFolder();
  onTestFinished(folder.remove);
  const [original, copy] = [join(folder.path, "original"), join(folder.path, "copy")];
  const vantre = await startVantre(original);
  onTestFinished(async () => void (await vantre.stop("SIGKILL")));
  // The copy holds whatever the original wrote about its running host, so the second start must
  // find out that this host serves another folder.
  await cp(original, copy, { recursive: true });
  await expect(startVantre(copy)).rejects.toThrow("used by another program");
});

it.each(["**/index-*.js", "**/ground-*.js", "**/start?role=main"])(
  "tells when the host ends before the window has got %s",
  async (awaited) => {
    const folder = await makeFolder();
    onTestFinished(folder.remove);
    const vantre = await startVantre(folder.path);
    const page = await browser.newPage();
    onTestFinished(() => page.close());
    // The host dies just when the window asks for this one, so the message has to come from what
    // was loaded before.
    await page.route(awaited, async (route) => {
      await vantre.stop("SIGKILL");
      await route.continue();
    });
    await page.goto(vantre.address).catch(() => {});
    await page.getByText("Vantre has stopped.").waitFor();
  },
);
