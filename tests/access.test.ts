/*
 * Starts a real host and a browser on a temporary project, and checks who can reach the window's
 * pages, its socket and the server that shows project files. The setup writes the files and starts
 * both programs once, and the tests share them. Plain HTTP and WebSocket clients send what a
 * browser wouldn't, while real pages show what a browser lets a script read. Refusals are paired
 * with requests that succeed, so a host that refuses everything fails too.
 */
import { mkdir, symlink, writeFile } from "node:fs/promises";
import { request as httpRequest } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { WebSocket } from "ws";
import { type HostFrame, packFrame, unpackFrame } from "../contract/wire";
import { launchBrowser, makeFolder, openWindow, type RunningVantre, startVantre } from "./support/vantre";

let folder: Awaited<ReturnType<typeof makeFolder>>;
let project: string;
let vantre: RunningVantre;
let browser: Awaited<ReturnType<typeof launchBrowser>>;

beforeAll(async () => {
  folder = await makeFolder();
  // The space and the "#" are there to test encoding: an unencoded "#" would end the path and
  // begin the URL's fragment.
  project = join(folder.path, "pro ject#1");
  // This also creates the project folder itself, which the files below need.
  await mkdir(join(project, ".vantre/chats/chat-1/media"), { recursive: true });
  // The names are joined to the project's path, so "../outside.txt" lands beside the project.
  // own.js copies the page's address into its title, where a test can read it.
  const files = {
    "page.html": "<link rel=stylesheet href=own.css><p>Shown<script src=own.js></script>",
    "own.css": "p { color: rgb(1, 2, 3) }",
    "own.js": "document.title = location.href",
    "secret.txt": "project secret",
    ".vantre/chats/chat-1/media/a.txt": "0123456789",
    "../outside.txt": "outside",
  };
  for (const [name, text] of Object.entries(files)) await writeFile(join(project, name), text);
  // The link's own path lies in the project but its target doesn't, so a check of the path alone
  // would let it through.
  await symlink(join(folder.path, "outside.txt"), join(project, "link.txt"));
  [vantre, browser] = await Promise.all([startVantre(join(folder.path, "data"), [project]), launchBrowser()]);
});
afterAll(async () => {
  // If the setup failed midway, some of these are still undefined, and the question marks let the
  // rest be cleaned up. The folder goes last, since the host keeps its data in it.
  await browser?.close();
  await vantre?.stop("SIGKILL");
  await folder?.remove();
});

/** Unlike fetch, this can name any host. */
const statusOf = (path: string, headers: Record<string, string> = {}) =>
  new Promise<number | undefined>((resolve, reject) => {
    // The path is handed over as it is. Parsed as part of a URL, "%2e%2e" would be resolved before
    // it was sent.
    const { hostname, port } = new URL(vantre.address);
    httpRequest({ hostname, port, path, headers }, (response) => {
      // Discards the body, since an unread one would hold up the connection.
      response.resume();
      resolve(response.statusCode);
    })
      .on("error", reject)
      .end();
  });

it("gives nothing to who lacks the secret, names another host or comes from another page", async () => {
  // The path of the address carries the secret.
  const { pathname, host } = new URL(vantre.address);
  // The first three lack the secret. The next four have it but change one header, even to
  // "localhost", which names the same machine. The last tries to climb out of the folder with
  // encoded dots.
  const refused = [
    statusOf("/"),
    statusOf("//"),
    statusOf("/wrong/index.html"),
    statusOf(pathname, { Host: "evil.example" }),
    statusOf(pathname, { Host: host.replace("127.0.0.1", "localhost") }),
    statusOf(pathname, { Origin: "http://127.0.0.1:9" }),
    statusOf(pathname, { "Sec-Fetch-Site": "same-site" }),
    statusOf(`${pathname}%2e%2e/%2e%2e/package.json`),
  ];
  expect(await Promise.all(refused)).toEqual(refused.map(() => 403));
  // The same path without the changed headers is accepted, so the refusals above come from the
  // headers.
  expect(await statusOf(pathname)).toBe(302);
});

function connect(address: string, origin: string): Promise<WebSocket> {
  return new Promise((resolve, reject) => {
    // When the host refuses the handshake, ws reports an error whose message holds the status. The
    // tests look for "403" in it.
    const socket = new WebSocket(address.replace("http:", "ws:"), { origin });
    socket.on("open", () => resolve(socket)).on("error", reject);
  });
}

it("opens its socket to its own pages only and survives what is no frame", async () => {
  const { origin } = new URL(vantre.address);
  const address = `${vantre.address}socket?window=7&page=7`;
  await expect(connect(address, "http://127.0.0.1:9")).rejects.toThrow("403");
  // Replaces the part before "/socket", which is the secret, and keeps the ids of window and page.
  await expect(connect(address.replace(/\/[\w-]+\/socket/, "/wrong/socket"), origin)).rejects.toThrow("403");
  // Here the secret and the origin are right, but the ids are missing.
  await expect(connect(`${vantre.address}socket`, origin)).rejects.toThrow("403");

  for (const rubbish of [
    Buffer.from("\xc1\xff{"),
    packFrame(null as never),
    packFrame({ kind: "request" } as never),
  ]) {
    // The host closes the socket after a bad message, so each one needs a new connection.
    const socket = await connect(address, origin);
    socket.send(rubbish);
    expect(await new Promise((resolve) => socket.on("close", resolve))).toBe(4003);
  }
  // That this connects and gets an answer shows that the host has survived the messages above.
  const socket = await connect(address, origin);
  // Listens before the request is sent, so the answer can't be missed. Frames of other kinds are
  // passed over.
  const failure = new Promise<HostFrame>((resolve) =>
    socket.on("message", (data: Buffer) => {
      const frame = unpackFrame<HostFrame>(data);
      if (frame.kind === "failure") resolve(frame);
    }),
  );
  // Plain objects inherit a value under this name, so a simple lookup would find something that
  // isn't a handler.
  socket.send(packFrame({ kind: "request", id: 1, channel: "__proto__", args: [] }));
  expect(await failure).toMatchObject({ error: "Error: No handler registered for '__proto__'" });
  socket.close();
});

it("shows files of the project from an origin that can't reach the window or read files", async () => {
  const window = await openWindow(browser, vantre.address);
  const { contentServer } = JSON.parse((await window.locator("#start").textContent()) ?? "");
  // Encodes the names between the slashes but keeps the slashes: "pro ject#1/page.html" becomes
  // "pro%20ject%231/page.html".
  const at = (path: string) => contentServer + path.split("/").map(encodeURIComponent).join("/");

  const page = await browser.newPage();
  await page.goto(at(`${project}/page.html`));
  // The colour comes from own.css, so the page could load a file that lies beside it.
  expect(await page.locator("p").evaluate((p) => getComputedStyle(p).color)).toBe("rgb(1, 2, 3)");
  expect(await page.title()).not.toContain(new URL(contentServer).pathname);
  // The fetch runs inside the page and is bound by the browser's rules for origins. Only a failed
  // fetch gives "unreadable"; a refusal that the page could read would give its text.
  const reach = (address: string) =>
    page.evaluate(
      (to) =>
        fetch(to).then(
          (response) => response.text(),
          () => "unreadable",
        ),
      address,
    );
  // secret.txt lies beside the page, which may load styles and scripts from there but not read
  // them as data.
  expect([await reach("secret.txt"), await reach(vantre.address)]).toEqual(["unreadable", "unreadable"]);

  // This fetch runs in Node, where no browser rules apply, so the statuses below are the server's
  // own decision.
  const get = (address: string, headers = {}) => fetch(address, { headers });
  const refused = [at(`${folder.path}/outside.txt`), at(`${project}/link.txt`), at("/etc/passwd")];
  // The last address has "x" in place of the content server's own path.
  for (const address of [...refused, `${new URL(contentServer).origin}/x/etc/passwd`])
    expect((await get(address)).status).toBe(403);

  const media = at(`${project}/.vantre/chats/chat-1/media/a.txt`);
  // Both ends of a range count: bytes 2 to 4 of the ten are "234".
  const part = await get(media, { Range: "bytes=2-4" });
  expect([part.status, part.headers.get("content-range"), await part.text()]).toEqual([
    206,
    "bytes 2-4/10",
    "234",
  ]);
  // The file ends at byte 9, so a range from 20 holds nothing. Without a start, "-3" means the
  // last three bytes.
  expect((await get(media, { Range: "bytes=20-" })).status).toBe(416);
  expect(await (await get(media, { Range: "bytes=-3" })).text()).toBe("789");
});
