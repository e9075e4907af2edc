/*
 * Runs the window's file service in a real browser without a server behind it. The service is
 * bundled once into a script; each test then gets a fresh page with that script and a folder named
 * notes, filled from ON_DISK in the browser's private storage. The tests call the service through
 * call and read the stored files through onDisk, which goes past the service. Comparing the two
 * shows what was saved and what changed in memory alone.
 */
import type { Page } from "playwright-core";
import { build, type Rolldown } from "vite";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { windowTexts } from "../scripts/windowTexts";
import type { FileSystem } from "../window/files/service/fileSystemService";
import { launchBrowser } from "./support/vantre";

/**
 * The line with .env ends in CRLF, so the pattern works only if the carriage return is dropped.
 * The file src/kept.log must stay visible although the folder above ignores *.log.
 */
const ON_DISK = {
  ".gitignore": "# secrets\n.env\r\n*.log\n",
  ".env": "KEY=real",
  "a.log.old": "old",
  ".git/HEAD": "main",
  "src/main.ts": "Alpha\nbeta\nalpha",
  "src/kept.log": "the patterns of a folder end with it",
};

let browser: Awaited<ReturnType<typeof launchBrowser>>;
let script: string;
let page: Page;

/**
 * The arguments travel as JSON inside the source text, so they must be plain values. The page
 * waits for the promise and hands back its result.
 */
const call = <Name extends keyof FileSystem>(name: Name, ...args: Parameters<FileSystem[Name]>) =>
  page.evaluate(`files.${name}(...${JSON.stringify(args)})`) as ReturnType<FileSystem[Name]>;
const namesIn = async (path: string) => (await call("readDirectory", path)).map(({ name }) => name).sort();
/**
 * Gives null if the file or a folder on the way to it is missing, since a failure in an earlier
 * step falls through to the last handler.
 */
const onDisk = (path: string) =>
  page.evaluate(`handleOf("${path}").then((file) => file.getFile()).then((file) => file.text(), () => null)`);

beforeAll(async () => {
  // Started but not awaited, so that it runs while the browser starts. The bundle stays in memory,
  // and its name "files" is the global that call uses.
  const bundle = build({
    configFile: false,
    logLevel: "warn",
    plugins: [windowTexts],
    define: { "process.env.NODE_ENV": '"test"' },
    build: {
      write: false,
      lib: { entry: "window/files/service/fileSystemService.ts", name: "files", formats: ["iife"] },
    },
  });
  browser = await launchBrowser();
  const [{ output }] = (await bundle) as Rolldown.RolldownOutput[];
  script = output[0].code;
});
afterAll(() => browser?.close());

beforeEach(async () => {
  page = await browser.newPage();
  // No server listens here; the route answers itself. The page needs an address on localhost
  // because browsers offer this storage only in a secure context.
  await page.route("http://localhost/", (route) => route.fulfill({ contentType: "text/html", body: "<p>" }));
  await page.goto("http://localhost/");
  await page.addScriptTag({ content: script });
  // A native folder picker would wait for a person, so the page gets a replacement that returns
  // the prepared folder. The function handleOf stays on the window for onDisk to use.
  await page.evaluate(`(async () => {
    const project = await (await navigator.storage.getDirectory()).getDirectoryHandle("notes", { create: true });
    window.showDirectoryPicker = async () => project;
    window.handleOf = async (path, create) => {
      const names = path.split("/");
      let folder = project;
      for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name, { create });
      return folder.getFileHandle(names.at(-1), { create });
    };
    for (const [path, text] of Object.entries(${JSON.stringify(ON_DISK)})) {
      const writable = await (await handleOf(path, true)).createWritable();
      await writable.write(text);
      await writable.close();
    }
  })()`);
  await call("setProjectDir", await call("openFolderDialog"));
});

it("reads and searches a picked folder without what it ignores, and keeps it when the next pick fails", async () => {
  const alerts: string[] = [];
  // The push returns the new length, which is never 0, so the dialog is always dismissed. An open
  // alert would block the page and the call that raised it.
  page.on("dialog", (dialog) => alerts.push(dialog.message()) && dialog.dismiss());
  // The void matters: Playwright would call a function that the expression returns.
  await page.evaluate("void (showDirectoryPicker = () => Promise.reject(new Error()))");
  expect(await call("openFolderDialog")).toBe("~/mock/example");
  expect(alerts).toEqual(["Filesystem access is only supported in Chrome browsers."]);

  expect([await namesIn("/notes"), await namesIn("/notes/src")]).toEqual([["src"], ["kept.log", "main.ts"]]);
  // The lines are Alpha, beta, alpha. Without regard to case ALPHA is on 1 and 3; the pattern
  // below minds case and finds 2 and 3. It also shows that ^ matches at each line's start.
  expect((await call("searchProjectText", "/notes", "ALPHA")).map(({ line }) => line)).toEqual([1, 3]);
  expect((await call("searchProjectRegex", "/notes", "^[ab]", true)).map(({ line }) => line)).toEqual([2, 3]);
  expect(await call("validateNodeName", "main.ts", false, "/notes/src")).toBe("File already exists");
});

it("saves into the folder, but never outside it or over a file that it hasn't shown", async () => {
  // The second new/file.txt is no slip: the first save creates folder and file, the next one
  // writes over a file that is known by then.
  for (const path of ["src/main.ts", "new/file.txt", "new/file.txt"]) {
    expect(await call("writeFileContent", `/notes/${path}`, "saved")).toBe(true);
    expect(await onDisk(path)).toBe("saved");
  }
  await call("createFile", "/notes/.env");
  // The ignored .env must survive under both spellings, even after createFile was asked for it. A
  // check by mere prefix would take /notes2/stray for "2/stray" within the folder, which is why
  // that path is looked up below.
  for (const path of ["/notes/.env", "/notes/./.env", "/other/stray", "/notes2/stray", "/notes/../stray"])
    expect(await call("writeFileContent", path, "lost"), path).toBe(false);
  expect([await onDisk(".env"), await onDisk("other/stray"), await onDisk("2/stray")]).toEqual([
    "KEY=real",
    null,
    null,
  ]);
});

it("renames and deletes in memory only, and loses nothing by a rename that can't be done", async () => {
  // The targets are a missing parent, a place inside the folder itself and the root that already
  // exists. The next rename succeeds only if src is still whole.
  for (const target of ["/notes/missing/src", "/notes/src/inner", "/notes"])
    expect(await call("renameNode", "/notes/src", target), target).toBe(false);
  expect(await call("renameNode", "/notes/src", "/notes/lib")).toBe(true);
  expect(await call("searchProjectText", "/notes", "beta")).toMatchObject([{ file: "/notes/lib/main.ts" }]);
  // Null removes the file from the service's tree. On the disk it is still at its old path with
  // its old text, as neither the rename nor the deletion gets there.
  await call("writeFileContent", "/notes/lib/main.ts", null);
  expect([await namesIn("/notes/lib"), await onDisk("src/main.ts")]).toEqual([
    ["kept.log"],
    ON_DISK["src/main.ts"],
  ]);
});
