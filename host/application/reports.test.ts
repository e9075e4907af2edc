/*
 * Tests the problem report, the packed chat and the documentation pages against real files. Each
 * test gets a fresh temporary folder, which is deleted afterwards, so none depends on what another
 * left behind.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { unzipSync } from "fflate";
import { afterEach, beforeEach, expect, it } from "vitest";
import { readDocsPage } from "./docs";
import { saveReport } from "./saveReport";
import { zipChat } from "./zipChat";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "reports-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

/**
 * Stands in for the log's masking, so a test can tell whether a text passed through it.
 */
const withoutSecrets = (text: string) => text.replaceAll("key-1", "[API key]");

it("saves a report as files that can be read, and passed on", async () => {
  const report = {
    description: "It broke.",
    userInfo: { appVersion: "1", os: "linux" },
    logs: Buffer.from("line with key-1").toString("base64"),
  };
  const saved = await saveReport(join(folder, "reports"), report, withoutSecrets);
  // `readdir` promises no order, hence the sorting.
  expect((await readdir(saved)).sort()).toEqual(["report.md", "vantre.log"]);
  expect(await readFile(join(saved, "report.md"), "utf8")).toContain("It broke.");
  expect(await readFile(join(saved, "vantre.log"), "utf8")).toBe("line with [API key]");
});

it.each([
  [1000, false, ["history.jsonl", "media/a.png"]],
  [3_000_000, true, ["history.jsonl"]],
])("packs a chat with %i bytes of media", async (size, mediaExcluded, names) => {
  await mkdir(join(folder, "media"));
  await writeFile(join(folder, "history.jsonl"), "{é key-1}");
  // Zeros shrink to almost nothing, so the archive stays small in both cases. It's the size on
  // disk that decides: 3,000,000 bytes exceed half of the 4 MiB limit, which is 2,097,152, and
  // 1000 don't.
  await writeFile(join(folder, "media/a.png"), Buffer.alloc(size));
  const archive = await zipChat(folder, withoutSecrets);
  expect(archive).toMatchObject({ success: true, mediaExcluded });
  const files = unzipSync(Buffer.from(archive.data ?? "", "base64"));
  expect(Object.keys(files).sort()).toEqual(names);
  // The "é" takes two bytes in UTF-8. It only survives if masking leaves the bytes around the key
  // untouched.
  expect(Buffer.from(files["history.jsonl"]).toString()).toBe("{é [API key]}");
});

it("reads pages of the documentation and nothing else", async () => {
  await mkdir(join(folder, "docs"));
  await writeFile(join(folder, "docs/INDEX.md"), "Welcome");
  await writeFile(join(folder, "secret.md"), "secret");
  const read = (name: string) => readDocsPage(join(folder, "docs"), name);
  expect(await read("INDEX.md")).toEqual({ ok: true, content: "Welcome" });
  // In order: a path that leads out of the folder to an existing file, a page that doesn't exist,
  // a trailing slash, and no name.
  for (const name of ["../secret.md", "missing.md", "INDEX.md/", ""])
    expect(await read(name)).toMatchObject({ ok: false });
});
