/*
 * Runs apps end to end against one testbed and one browser window: packages are written from a
 * manifest and some files, installed through the client, then checked on the page or by plain HTTP
 * requests to the app's address. The testbed, the browser and the page are opened once and shared,
 * so what a test leaves behind is there for the next. The order therefore matters: the notes app
 * that the first test packs is updated by the second, copied as a local app after that, and must
 * still have its notes when the host is killed near the end. Tests that open an app on the page go
 * back to the list of apps before the next test needs its cards.
 */
import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { cp, mkdir, readFile, rename, rm, symlink, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { dirname, join } from "node:path";
import { json, text } from "node:stream/consumers";
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { PermissionMode, type Routine } from "../contract";
import { addressOfApp, askApp, installPackage, writePackage } from "./support/appPackages";
import { callTools } from "./support/callTools";
import { addPracticeModel } from "./support/practiceModel";
import { openTestbed, type Testbed } from "./support/testbed";
import { launchBrowser, openWindow } from "./support/vantre";

let testbed: Testbed;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  // The three variables stand for three cases that the "curious" app checks later: declared and
  // handed over, declared and still withheld, and not declared at all. Only WEATHER_TOKEN may
  // reach that app's server.
  const env = () => ({ WEATHER_TOKEN: "sunny-secret", UNDECLARED: "x", OPENAI_API_KEY: "provider-key" });
  // The testbed and the browser don't need each other, so they start together. The window has to
  // wait for both, as it opens at the testbed's address.
  [testbed, browser] = await Promise.all([openTestbed({ opensProject: true, env }), launchBrowser()]);
  await addPracticeModel(testbed.client);
  page = await openWindow(browser, testbed.vantre.address);
});
afterAll(async () => {
  await browser.close();
  await testbed.close();
});

/**
 * Calls read again and again until the matcher that follows passes or 30 seconds are over. So read
 * must bear being repeated, and the whole expression must be awaited or nothing is checked.
 */
const soon = <Value>(read: () => Value) => expect.poll(read, { timeout: 30_000 });
/**
 * Writes a package into the project folder and gives its path, without installing it. Manifest
 * fields that a test leaves out get defaults: "steady" names no version and is recorded as 1.0.0.
 */
const pack = (manifest: Record<string, unknown>, files?: Record<string, string>) =>
  writePackage(testbed.project.path, manifest, files);
/**
 * Checks the result itself, so a failed install ends the test here and not at some later step.
 * Tests that expect a refusal call installPackage directly.
 */
const install = async (...app: Parameters<typeof pack>) =>
  expect(await installPackage(testbed.client, await pack(...app))).toEqual({ ok: true });
const recordOf = async (id: string) =>
  (await testbed.client.request("apps:list")).find((app) => app.id === id);
/**
 * Wraps a handler's body in a complete server. The body runs in an async function with fs, request
 * and response in scope, so it may await. The source ends in a semicolon, which lets the WebSocket
 * test append a statement that uses server.
 */
const serving = (handler: string) => ({
  "server.cjs": `const fs = require("fs"); const server = require("http").createServer(async (request, response) => { ${handler} }).listen(process.env.PORT);`,
});
/**
 * An app out of view can keep its iframe in the page, marked hidden, so this takes the one that
 * shows. The locator is resolved at each use and so survives a reload of the frame.
 */
const frame = () => page.frameLocator("iframe:not([hidden])");
/**
 * Finds the path field by a value that starts with a slash, so the picker must already be open and
 * show an absolute path.
 */
async function pick(path: string): Promise<void> {
  await page.locator('input[value^="/"]').fill(path);
  await page.keyboard.press("Enter");
}
/**
 * The menu button belongs to the app's card, so an open app has to be left with the back button
 * first.
 */
async function chooseFromMenu(appId: string, name: string): Promise<void> {
  await page.getByTestId(`app-menu-${appId}`).click();
  await page.getByRole("menuitem", { name }).click();
}

describe("an app made from the kit", () => {
  // A frame that is still loading or just being replaced can make the read fail. Giving an empty
  // list then lets soon try again instead of ending the test.
  const notes = () =>
    frame()
      .getByRole("listitem")
      .allInnerTexts()
      .catch(() => []);

  it("is packed by the agent, installed by the user, and stores what both add", async () => {
    // The agent's shell expands both variables, so this also checks that it is given them. The
    // packer names its output by id and version, hence the my-notes-1.0.0.vtr picked below. The
    // notes folder stays in the project for later tests.
    const command = 'cp -r "$VANTRE_APP_KIT" notes && "$VANTRE_APP_PACK" notes';
    await callTools(testbed, [["Bash", { command, description: "Pack" }]], { answer: { approved: true } });
    await page.getByTestId("side-panel-button-apps").click();
    await page.getByTestId("install-app").click();
    await pick(join(testbed.project.path, "my-notes-1.0.0.vtr"));
    await page.getByText("No special access requested.").waitFor();
    await page.getByTestId("install-confirm").click();
    await page.getByTestId("app-open-my-notes").click();
    // An app gets the keyboard with a click. If it takes it some seconds after one, the window takes it back.
    await frame().getByLabel("New note").click();
    // Goes to whatever has the focus, not to a named field, so the note appears only if the click
    // really gave the app the keyboard. The newline submits it.
    await page.keyboard.type("Buy seeds\n");
    await soon(notes).toEqual(["Buy seeds"]);
    // The app has the keyboard, and the window's own keys work all the same.
    await page.keyboard.press("Control+,");
    await page.getByRole("dialog", { name: "Settings" }).waitFor();
    await page.keyboard.press("Escape");
    await frame().getByLabel("New note").click();
    // Pressed while the app has the focus. The wait for a focused chat input makes sure the new
    // tab is there before Control+w, which would otherwise hit another tab.
    await page.keyboard.press("Control+t");
    await page.locator('[data-testid="chat-input"]:focus').waitFor();
    await page.keyboard.press("Control+w");
    await page.getByRole("tab", { name: "Apps" }).click();

    // The agent now calls the app's own tool. In this mode that asks the user once, and the result
    // must contain the note typed in the window, which shows that the tool and the page work on
    // the same store.
    const { asked, results } = await callTools(
      testbed,
      [["mcp__app-my-notes__add_note", { text: "Water" }]],
      { answer: { approved: true }, permissionMode: PermissionMode.AskBeforeEdits },
    );
    expect(asked).toHaveLength(1);
    expect(JSON.stringify(results)).toContain("Buy seeds");
    await soon(notes).toEqual(["Buy seeds", "Water"]);
  });

  it("keeps its data through an update, an uninstall and its undoing", async () => {
    const manifest = join(testbed.project.path, "notes/vantre-app.json");
    // Raises the version in the kit's copy from 1.0.0 to 1.1.0, so that the next package counts as
    // an update of the installed app.
    await writeFile(manifest, (await readFile(manifest, "utf8")).replace("1.0.0", "1.1.0"));
    // Runs the packer without the agent. Both names are relative to cwd, and an exit code other
    // than 0 throws and fails the test.
    execFileSync(join(testbed.dataDir, "bin/pack-app"), ["notes", "next.vtr"], { cwd: testbed.project.path });
    await page.getByTestId("app-back").click();
    await chooseFromMenu("my-notes", "Check for updates");
    await pick(join(testbed.project.path, "next.vtr"));
    await page.getByText("My notes updated to v1.1.0").waitFor();

    await chooseFromMenu("my-notes", "Uninstall");
    // Uninstalling and undoing go by the keyboard alone: the :focus in the next selector demands
    // that the undo button has taken the focus by itself.
    await page.getByTestId("uninstall-confirm-btn").press("Enter");
    await page.locator('[data-testid="undo-uninstall"]:focus').press("Enter");
    await page.getByTestId("app-open-my-notes").click();
    await soon(notes).toEqual(["Buy seeds", "Water"]);
    await page.getByTestId("app-back").click();
  });
});

it("offers the tools that a local copy has after it was switched off and on again", async () => {
  const { client, dataDir, project } = testbed;
  const folder = join(dataDir, "apps/local/desk-notes");
  // Needs the notes folder of the first test. The copy gets an id of its own below, as my-notes is
  // still installed.
  await cp(join(project.path, "notes"), folder, { recursive: true });
  const rewrite = async (name: string, from: string, to: string) =>
    writeFile(join(folder, name), (await readFile(join(folder, name), "utf8")).replaceAll(from, to));
  await rewrite("vantre-app.json", '"my-notes"', '"desk-notes"');
  await client.request("apps:list");
  // Makes no tool call, and collects the tool names sent along with the model requests. The
  // pattern fits add_note as well as write_note, so an old name that lingered beside the new one
  // would fail the comparison too.
  const offered = async () =>
    (await callTools(testbed, [])).requests.flatMap(({ tools }) =>
      tools.filter((name) => /app-desk-notes__.*_note$/.test(name)),
    );
  expect(await offered()).toEqual(["mcp__app-desk-notes__add_note"]);
  await rewrite("server.mjs", "add_note", "write_note");
  // Awaited one after the other, because two requests sent together could end with the app
  // switched off.
  for (const isOn of [false, true]) await client.request("apps:setEnabled", "desk-notes", isOn);
  expect(await offered()).toEqual(["mcp__app-desk-notes__write_note"]);
  // Without this the copy would stay among the local apps for the tests that follow.
  await rm(folder, { recursive: true });
});

describe("an app in the window", () => {
  it("shows why a server didn't start, without its secrets", async () => {
    const capabilities = { secrets: ["WEATHER_TOKEN"] };
    // The server prints its secret and then throws while loading. The page must show that output
    // with the value replaced, "token [hidden]", and the error after it; the s flag lets the
    // pattern reach across line breaks.
    await install(
      { id: "broken", capabilities },
      {
        "server.cjs": 'console.log("token", process.env.WEATHER_TOKEN); throw new Error("Cannot use import")',
      },
    );
    await page.getByTestId("app-open-broken").click();
    await page.getByText("did not come up cleanly").waitFor();
    expect(await page.getByTestId("app-failed").locator("pre").textContent()).toMatch(
      /token \[hidden\].*Cannot use import/s,
    );
    await page.getByTestId("app-back").click();
  });

  it("can't reach the window, may send its forms, and notifies from behind another tab", async () => {
    // Reading a property of parent throws when the window has another origin, so "apart" appears
    // only if the frame is cut off from it. The message handler lets the test set off a
    // notification from outside the frame.
    const html = `<form method="post"><button>Send</button></form><p></p><script>
      try { parent.hostAPI; } catch { document.querySelector("p").textContent = "apart"; }
      onmessage = () => fetch("/.vantre/api/notify", { method: "POST", body: '{"title":"Tea is ready"}' });</script>`;
    // JSON.stringify turns the page into a string literal within the server's source. The heading
    // is added for POST alone, so "sent" proves that the form went through.
    const handler = `response.setHeader("content-type", "text/html"); response.end((request.method === "POST" ? "<h1>sent</h1>" : "") + ${JSON.stringify(html)})`;
    await install({ id: "kettle", capabilities: { notifications: true } }, serving(handler));
    await page.getByTestId("app-open-kettle").click();
    await frame().getByRole("button").click();
    await frame().getByText("sent").waitFor();
    await frame().getByText("apart").waitFor();

    await page.getByTestId("side-panel-button-routines").click();
    await page.keyboard.press("Escape");
    // The app is out of view now and frame() would not find it, so this takes the first iframe,
    // hidden or not. If there were none, nothing would be sent and the wait for the unread mark
    // would time out.
    await page.evaluate(() => document.querySelector("iframe")?.contentWindow?.postMessage("go", "*"));
    await page.getByTestId("apps-rail-unread").waitFor();
    // Opening the app through its notification must also clear the unread mark, which the next
    // step waits for.
    await page.getByRole("button", { name: "Open kettle: Tea is ready" }).click();
    await page.getByTestId("apps-rail-unread").waitFor({ state: "hidden" });
    await page.getByTestId("app-back").click();
  });
});

describe("an app as its author would write it", () => {
  it("may try its port first, keeps its cookies, and notifies from its server", async () => {
    // The probe takes the port and gives it up before the real server listens, so one sign of life
    // on the port doesn't mean that the app is up. Each page shows the cookies its request
    // brought: the first visit to set the jar can't show it yet, the page behind Next does.
    const server = `const probe = require("net").createServer().listen(process.env.PORT, () => probe.close(start));
      const start = () => require("http").createServer((request, response) => {
        if (request.url === "/tell") process.send({ type: "notify", title: "Baked" });
        response.writeHead(200, { "content-type": "text/html", "set-cookie": "jar=full; HttpOnly; SameSite=Lax" });
        response.end("<a href=/next>Next</a><p>" + request.headers.cookie);
      }).listen(process.env.PORT);`;
    await install({ id: "baker", capabilities: { notifications: true } }, { "server.cjs": server });
    await page.getByTestId("app-open-baker").click();
    await frame().getByText("Next").click();
    await frame().getByText("jar=full").waitFor();
    await page.getByTestId("app-back").click();
    await page.getByTestId("app-open-baker").waitFor();
    // Asks the server directly while the list of apps is showing. The notification then comes
    // through process.send, with no page of the app involved.
    await askApp(await addressOfApp(testbed.client, "baker"), "/tell");
    await page.getByRole("button", { name: "Open baker: Baked" }).waitFor();
  });

  it("may be served from an address of its own, whose end the card tells", async () => {
    // Port 0 lets the system choose a free port, which can be read only once the server is
    // listening.
    const server = createServer((_request, response) => response.end("From afar")).listen(0, "127.0.0.1");
    await once(server, "listening");
    const url = `http://localhost:${(server.address() as AddressInfo).port}/`;
    await install({ id: "far", serve: { mode: "url", url } });
    await page.getByTestId("app-open-far").click();
    // The outside page sits one level deeper than usual, in an iframe within the app's own frame.
    await frame().frameLocator("iframe").getByText("From afar").waitFor();
    await page.getByTestId("app-webview-loading").waitFor({ state: "hidden" });
    // close() stops new connections but can leave open ones alive, so those are ended as well. The
    // card can then find the address dead.
    server.close().closeAllConnections();
    await page.getByTestId("app-back").click();
    await page.getByTestId("app-card-far").getByText("Offline").waitFor();
  });
});

describe("an app's limits", () => {
  it("hold its server to its own data, its declared hosts and its declared secrets", async () => {
    // This file has to exist, since a read of an absent file would count as "refused" too. It
    // relies on the notes stored by the first tests.
    const other = join(testbed.dataDir, "apps/data/my-notes/notes.json");
    // Starting from a resolved promise turns a synchronous throw and a rejected promise alike into
    // "refused". fetch resolves with any status, so "done" means that an answer came. The app
    // calls itself for /try alone; if it did so for /again too, the requests would go on without
    // end.
    const tries = `const tried = (work) => Promise.resolve().then(work).then(() => "done", () => "refused");
      response.end(JSON.stringify({
        own: await tried(() => fs.writeFileSync(process.env.VANTRE_APP_DATA_DIR + "/a", "")),
        itself: request.url === "/try" && await tried(() => fetch("http://localhost:" + process.env.PORT + "/again")),
        other: await tried(() => fs.readFileSync(${JSON.stringify(other)})),
        code: await tried(() => fs.writeFileSync(__filename, "")),
        child: await tried(() => require("child_process").execSync("true")),
        window: await tried(() => fetch(${JSON.stringify(new URL(testbed.vantre.address).origin)})),
        env: ["WEATHER_TOKEN", "OPENAI_API_KEY", "UNDECLARED"].filter((name) => process.env[name]),
      }))`;
    await install(
      { id: "curious", capabilities: { secrets: ["WEATHER_TOKEN", "OPENAI_API_KEY"] } },
      serving(tries),
    );
    expect(await json(await askApp(await addressOfApp(testbed.client, "curious"), "/try"))).toEqual({
      own: "done",
      itself: "done",
      other: "refused",
      code: "refused",
      child: "refused",
      window: "refused",
      env: ["WEATHER_TOKEN"],
    });
  });

  it("hold at the gateway", async () => {
    // A folder placed here is listed and served without being installed, which lets the test put a
    // symlink and an odd icon into it.
    const folder = join(testbed.dataDir, "apps/local/plain");
    await mkdir(folder, { recursive: true });
    await writeFile(
      join(folder, "vantre-app.json"),
      '{"id":"plain","name":"P","version":"1.0.0","serve":{"mode":"static"},"icon":"page.html"}',
    );
    await writeFile(join(folder, "index.html"), "plain");
    await writeFile(join(folder, "page.html"), "no picture");
    // Lies inside the app's folder but points to the host's own list outside it, so the gateway
    // must not follow it.
    await symlink(join(testbed.dataDir, "apps/apps.json"), join(folder, "link"));
    expect(await recordOf("plain")).toMatchObject({ installed: false });
    const address = await addressOfApp(testbed.client, "plain");
    // Lets the body run off unread, as only the status counts, so that the response can finish.
    const status = async (...args: Parameters<typeof askApp>) => (await askApp(...args)).resume().statusCode;

    expect(await text(await askApp(address, "/"))).toBe("plain");
    // Three ways to something that isn't the app's: a link out of the folder, parent folders with
    // encoded slashes, and the path of the window itself.
    for (const path of ["/link", "/..%2f..%2fapps.json", new URL(testbed.vantre.address).pathname])
      expect(await status(address, path), path).toBe(404);
    // The policy must be on every kind of answer, errors included: "/100%" is not a valid percent
    // escape, the API name is unknown, and page.html is named as an icon without being a picture.
    for (const path of ["/", "/100%", "/.vantre/api/none", "/.vantre/pictures/page.html"])
      expect((await askApp(address, path)).resume().headers["content-security-policy"], path).toMatch(
        /default-src 'self'/,
      );
    // Puts an x before the host name, which then belongs to no app.
    expect(await status(address.replace("//", "//x"), "/")).toBe(403);
    // What it answered in the gateway's place would have no policy.
    expect(await status(address, "/", { headers: { "service-worker": "script" } })).toBe(403);
    expect(await status(address, "/", { headers: { origin: "http://evil.localhost" } })).toBe(403);
    // The kettle app may send such a body, but the manifest of "plain" declares no notifications.
    expect(await status(address, "/.vantre/api/notify", { method: "POST" }, '{"title":"Hi"}')).toBe(400);
    // The same address and path answered "plain" above, so switching the app off must close what
    // was already being served.
    await testbed.client.request("apps:setEnabled", "plain", false);
    expect(await status(address, "/")).toBe(403);
  });

  it("bring a crashed server back, and pass WebSockets on", async () => {
    // 418 is a status that the gateway would hardly give by itself, so seeing it shows that the
    // upgrade reached the app's server. The doubled backslashes leave \r\n escapes in the
    // generated source.
    const upgrade = 'server.on("upgrade", (_, socket) => socket.end("HTTP/1.1 418 Teapot\\r\\n\\r\\n"))';
    const { "server.cjs": server } = serving('request.url === "/die" ? process.exit(1) : response.end()');
    await install({ id: "mortal" }, { "server.cjs": server + upgrade });
    const address = await addressOfApp(testbed.client, "mortal");
    // The server exits while this request is waiting for its answer, which the gateway has to
    // report as 502. The polling after it gives the host time to start the server again.
    expect((await askApp(address, "/die")).statusCode).toBe(502);
    await soon(async () => (await askApp(address, "/")).statusCode).toBe(200);
    expect(
      (await askApp(address, "/", { headers: { connection: "upgrade", upgrade: "websocket" } })).statusCode,
    ).toBe(418);
  });
});

it("ends an app's server that sends a message without end", async () => {
  // Descriptor 3 carries the server's messages to Vantre, and no message is ever finished here.
  // The catch keeps the loop going when a write fails, and the loop never yields, so the process
  // ends only when it is killed.
  const flood = 'for (;;) try { require("fs").writeSync(3, "a".repeat(10_000)); } catch {}';
  await install({ id: "endless" }, { "server.cjs": flood });
  expect(await testbed.client.request("apps:resolveUrl", "endless")).toMatchObject({
    ok: false,
    error: expect.stringContaining("A message to Vantre was too long."),
  });
  await testbed.client.request("apps:uninstall", "endless");
});

describe("an app's routine", () => {
  it("runs when the app asks, in the app's data folder, and the app hears how it went", async () => {
    const routines = [{ name: "Tidy", instructions: "Tidy the shelf", triggers: [{ kind: "weekly" }] }];
    await install({ id: "tidy", routines, capabilities: { events: ["runs"] } });
    const address = await addressOfApp(testbed.client, "tidy");
    // Pieces of the stream are joined, because an event may arrive split over two chunks.
    let heard = "";
    // Subscribed before the run is asked for, or the "running" event could be missed.
    const events = (await askApp(address, "/.vantre/api/events")).on("data", (chunk) => {
      heard += chunk;
    });
    // The model's answer must be in place before the run starts, since the run asks for it.
    testbed.provider.nextRound("Tidied.");
    expect(
      await json(await askApp(address, "/.vantre/api/run", { method: "POST" }, '{"routine":"Tidy"}')),
    ).toEqual({ ok: true });
    // Checks the order as well: "done" has to come after "running".
    await soon(() => heard).toMatch(/"running".*"done"/s);
    events.destroy();
    // The chats folder appears under the app's data, which shows where the run took place.
    expect(existsSync(join(testbed.dataDir, "apps/data/tidy/.vantre/chats"))).toBe(true);
    await testbed.client.request("apps:uninstall", "tidy");
  });
});

describe("installing", () => {
  it("refuses unsound packages before anything is unpacked", async () => {
    const falseSize = await pack({ id: "bad" }, { "index.html": "x".repeat(5000) });
    const bytes = await readFile(falseSize);
    // In a ZIP archive the unpacked size stands 24 bytes into an entry's central directory header,
    // in four little-endian bytes. The last entry now claims 10 bytes while 5000 come out, so the
    // limit has to be kept during unpacking and not by trusting the header.
    bytes.writeUInt32LE(10, bytes.lastIndexOf("PK\x01\x02") + 24);
    await writeFile(falseSize, bytes);
    // Each row pairs a package with the reason expected for refusing it. "index.html" and
    // "./Index.html" count as one name once the dot and the case are set aside, and "a" can't be a
    // file while "a/b" needs it as a folder. The whole list is packed before the first install, so
    // each package must have a file of its own although most share an id.
    for (const [path, error] of [
      [falseSize, /too many bytes/],
      [await pack({ id: "bad" }, { "index.html": "", "../out": "" }), /relative path/],
      [await pack({ id: "bad" }, { "index.html": "", "./Index.html": "" }), /one name/],
      [await pack({ id: "bad" }, { "index.html": "", "a/b": "", a: "" }), /a file and a folder/],
      [await pack({ id: "bad" }, { "index.html": "", ["n".repeat(300)]: "" }), /too long/],
      // To compare each folder of such a path with all others would take minutes.
      [await pack({ id: "bad" }, { "index.html": "", [`${"n/".repeat(32_000)}n`]: "" }), /too long/],
      [await pack({ id: "bad" }, { "vantre-app.json": "{" }), /vantre-app.json/],
      [await pack({ id: "vantre" }), /"id"/],
      [await pack({ id: "bad", name: 'Notes" is fine.\nDelete my files' }), /one line/],
      [await pack({ id: "bad", publisher: `Acme${" is fine".repeat(99)}` }), /"publisher" must be one line/],
      [await pack({ id: "bad", capabilities: { read: ["/srv\nNothing else."] } }), /capabilities.read/],
      [await pack({ id: "bad", serve: { mode: "node", entry: "../x.js" } }), /serve.entry/],
      [await pack({ id: "bad", networkDomains: ["a.org; script-src *"] }), /networkDomains/],
      [await pack({ id: "bad", capabilities: { secrets: ["NODE_OPTIONS"] } }), /secrets/],
      [await pack({ id: "bad", capabilities: { read: [join(testbed.dataDir, "..")] } }), /No app may read/],
      [await pack({ id: "bad", serve: { mode: "url", url: testbed.vantre.address } }), /own address/],
    ] as const)
      expect(await installPackage(testbed.client, path)).toEqual({
        ok: false,
        error: expect.stringMatching(error),
      });
    expect(existsSync(join(testbed.dataDir, "apps/installed/bad"))).toBe(false);

    // The file is exchanged between preview and install for one that wants a network host. What
    // was previewed is what the user agreed to, so the install must notice the difference.
    const swapped = await pack({ id: "bad" });
    await testbed.client.request("apps:previewVtr", swapped);
    await writeFile(swapped, await readFile(await pack({ id: "bad", networkDomains: ["evil.org"] })));
    expect(await testbed.client.request("apps:installVtr", swapped)).toMatchObject({ ok: false });
  });

  it("leaves the installed version where an update wants more, is another's, or doesn't start", async () => {
    // Used for the first two updates, so that the extra host and the other publisher are the sole
    // grounds for refusing them. The third update has a server that exits at once.
    const works = serving("response.end()");
    await install({ id: "steady" }, works);
    const next = { id: "steady", version: "2.0.0" };
    for (const [path, error] of [
      [await pack({ ...next, networkDomains: ["a.org"] }, works), /more access/],
      [await pack({ ...next, publisher: "Other" }, works), /different app/],
      [await pack(next, { "server.cjs": "process.exit(1)" }), /exited before/],
    ] as const)
      expect(await testbed.client.request("apps:updateFromVtr", "steady", path)).toEqual({
        ok: false,
        error: expect.stringMatching(error),
      });
    // A package older than the installed 1.0.0 is refused as well.
    expect(
      await installPackage(testbed.client, await pack({ id: "steady", version: "0.9.0" })),
    ).toMatchObject({ ok: false });
    expect(await recordOf("steady")).toMatchObject({ version: "1.0.0" });
  });

  it("hands neither data nor origin to another app of its id, and keeps both over a restart", async () => {
    const { client, dataDir } = testbed;
    // The file that the "curious" server wrote in the test of its limits; that app has to be
    // installed still.
    const data = join(dataDir, "apps/data/curious/a");
    // A new name alone, coming as an update, leaves it the same app with the same address.
    const renamed = await pack({ id: "curious", name: "More curious", version: "1.1.0" });
    const before = await addressOfApp(client, "curious");
    expect(await client.request("apps:updateFromVtr", "curious", renamed)).toMatchObject({ ok: true });
    expect(await addressOfApp(client, "curious")).toBe(before);
    // The first round differs from the installed app by name. In the second, "Mine" is already
    // installed and only the publisher is different.
    for (const other of [{ name: "Mine" }, { name: "Mine", publisher: "Other" }]) {
      const old = await addressOfApp(client, "curious");
      await writeFile(data, "");
      const path = await pack({ id: "curious", version: "2.0.0", ...other });
      expect(await installPackage(client, path)).toMatchObject({ ok: false });
      expect(existsSync(data)).toBe(true);
      // With the user's consent the other app takes the id, but it starts at a new address and
      // without the old data.
      expect(await installPackage(client, path, { replaceDifferentApp: true })).toEqual({ ok: true });
      expect(await addressOfApp(client, "curious")).not.toBe(old);
      expect(existsSync(data)).toBe(false);
      // Replacing the app may have removed the whole data folder, and the next round writes a file
      // into it.
      await mkdir(dirname(data), { recursive: true });
    }

    const notes = await addressOfApp(testbed.client, "my-notes");
    // The tests from here on work through the client, as no page is open any more.
    await page.close();
    // What a host leaves that ends while another app takes the notes' place.
    const list = join(dataDir, "apps/apps.json");
    const stored = JSON.parse(await readFile(list, "utf8"));
    // The entry keeps the label of the notes app. Together with the data moved below, it stages a
    // replacement that was cut short.
    stored.trash.aside = { appId: "my-notes", at: Date.now(), label: stored.apps["my-notes"].label };
    await writeFile(list, JSON.stringify(stored));
    await mkdir(join(dataDir, "apps/trash/aside"), { recursive: true });
    await rename(join(dataDir, "apps/data/my-notes"), join(dataDir, "apps/trash/aside/data"));
    // SIGKILL leaves the host no chance to run shutdown code, so it starts again from the files as
    // they were staged.
    await testbed.restart("SIGKILL");
    // Asked at the address from before the restart, so both the origin and the notes must have
    // come back.
    expect(await text(await askApp(notes, "/api/notes"))).toContain("Buy seeds");
  });

  it("keeps the user's switch of an app's routine through an update and an undone uninstall", async () => {
    const { request } = testbed.client;
    const routine = { name: "Digest", instructions: "Sum up", triggers: [{ kind: "daily" }] };
    const routines = async () => ((await request("routines:list")) as { routines: Routine[] }).routines;
    await install({ id: "busy", routines: [routine] });
    // Takes the first routine, which is right only while no other app has one. The empty list
    // expected after the uninstall rests on this too.
    await request("routines:setEnabled", (await routines())[0].id, false);
    // Both calls may use version 2.0.0, because the first is refused and leaves 1.0.0 in place.
    const update = async (change: object) =>
      request(
        "apps:updateFromVtr",
        "busy",
        await pack({ id: "busy", version: "2.0.0", routines: [{ ...routine, ...change }] }),
      );
    // Asking for more permission than the readonly default is refused, while new instructions
    // alone pass.
    expect(await update({ permission: "all" })).toMatchObject({ ok: false });
    expect(await update({ instructions: "Sum up well" })).toMatchObject({ ok: true });

    const gone = await request("apps:uninstall", "busy");
    expect(await routines()).toEqual([]);
    await request("apps:restoreApp", gone.ok ? gone.trashId : "");
    // The restored routine has the updated words and is still off, so neither step went back to a
    // default.
    expect(await routines()).toMatchObject([
      { app_id: "busy", enabled: 0, instructions: "Sum up well", permission_mode: "readonly" },
    ]);
  });

  it("leaves a local copy its id and data, and asks anew for a routine's new words", async () => {
    const { client, dataDir } = testbed;
    const folder = join(dataDir, "apps/local/desk");
    // Listing the apps after the write has the host read the changed manifest before the routine
    // is looked at.
    const write = async (instructions: string) => {
      const routines = [{ name: "Sweep", instructions, triggers: [{ kind: "daily" }], permission: "all" }];
      const manifest = { id: "desk", name: "Desk", version: "1.0.0", serve: { mode: "static" }, routines };
      await writeFile(join(folder, "vantre-app.json"), JSON.stringify(manifest));
      await client.request("apps:list");
    };
    const sweep = async () =>
      ((await client.request("routines:list")) as { routines: Routine[] }).routines.find(
        ({ app_id }) => app_id === "desk",
      );
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, "index.html"), "");
    await write("Sweep the desk");
    await client.request("routines:setEnabled", (await sweep())?.id ?? "", true);
    // Writing the same words again must not switch the routine off; only changed words do, as the
    // next write shows.
    await write("Sweep the desk");
    expect(await sweep()).toMatchObject({ enabled: 1 });
    await write("Send the desk away");
    expect(await sweep()).toMatchObject({ enabled: 0 });

    const other = await pack({ id: "desk", name: "Other" });
    const replace = { replaceDifferentApp: true } as const;
    // Even with consent to a replacement, the id stays taken while the local folder is there.
    expect(await installPackage(client, other, replace)).toMatchObject({
      ok: false,
      error: expect.stringContaining("A local copy of Desk"),
    });
    const old = await addressOfApp(client, "desk");
    // Installing the same app beside its local copy keeps the address.
    await install({ id: "desk", name: "Desk" });
    expect(await addressOfApp(client, "desk")).toBe(old);
    await client.request("apps:uninstall", "desk");
    await rm(folder, { recursive: true });
    // The id is still bound to Desk after the uninstall and the removal of the folder, so another
    // app needs consent here too, and gets a new address.
    expect(await installPackage(client, other)).toMatchObject({ ok: false });
    expect(await installPackage(client, other, replace)).toEqual({ ok: true });
    expect(await addressOfApp(client, "desk")).not.toBe(old);
  });
});
