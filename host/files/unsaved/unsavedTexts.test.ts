import { appendFile, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { unmovedProjects } from "../../../tests/support/unmovedProjects";
import { openUnsavedTexts } from "./unsavedTexts";

const [PROJECT, FILE] = ["/home/me/project", "/home/me/project/a.txt"];
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-unsaved-"));
});
afterEach(() => rm(folder, { recursive: true }));

const closed = new Set<string>();
const open = (known = unmovedProjects) =>
  openUnsavedTexts(folder, { known, isOpen: (id) => !closed.has(id), reportDamage: console.error });

it("puts a text together from its changes, whatever they do to it", async () => {
  const texts = open();
  texts.addPart("1", PROJECT, FILE, "v", "äb");
  await texts.keep("1", PROJECT, FILE, { content: "c\ndef", modifiedAt: 1, older: "old\n" }, "v", 1);
  let expected = "äbc\ndef";
  for (let step = 0; step < 300; step++) {
    const at = (step * 7) % (expected.length + 1);
    const removed = Math.min(step % 5, expected.length - at);
    const added = ["", "x", "ß\n", "a longer piece"][step % 4] as string;
    expected = expected.slice(0, at) + added + expected.slice(at + removed);
    expect(await texts.change("1", PROJECT, FILE, "v", [{ at, removed, added }], step)).toBe(true);
  }
  const all = { at: 0, removed: expected.length, added: "" };
  expect(await open().read("1", PROJECT, FILE)).toEqual({
    content: expected,
    modifiedAt: 299,
    older: "old\n",
  });
  await texts.change("1", PROJECT, FILE, "v", [all, { at: 0, removed: 0, added: "new" }], 300);
  expect((await texts.read("1", PROJECT, FILE))?.content).toBe("new");
});

it("asks for the whole text when it doesn't know what a change belongs to", async () => {
  const texts = open();
  const add = (version: string, host = texts) =>
    host.change("1", PROJECT, FILE, version, [{ at: 0, removed: 0, added: "x" }], 2);
  expect(await add("v")).toBe(false);
  await texts.keep("1", PROJECT, FILE, { content: "a", modifiedAt: 1 }, "v");
  const incomplete = texts.keep("1", PROJECT, FILE, { content: "end", modifiedAt: 1 }, "w", 1);
  await expect(incomplete).rejects.toThrow("missing");
  await texts.keep("1", PROJECT, FILE, { content: "b", modifiedAt: 1 }, "another window's");
  expect([await add("v"), await add("another window's"), await add("another window's", open())]).toEqual([
    false,
    true,
    false,
  ]);
  expect((await texts.read("1", PROJECT, FILE))?.content).toBe("xb");
  await texts.keep("1", PROJECT, FILE, null);
  expect(await add("another window's")).toBe(false);
  expect(await texts.read("1", PROJECT, FILE)).toBeNull();
});

it("has what the browser kept of each window, unless that has told the host since", async () => {
  closed.clear();
  const texts = open();
  const inBrowser = (windowId: string, content: string, modifiedAt: number) => ({
    windowId,
    content,
    modifiedAt,
  });
  await texts.keep("1", PROJECT, FILE, { content: "later", modifiedAt: 5 }, "a");
  await texts.keep("2", PROJECT, FILE, { content: "b", modifiedAt: 1 }, "b");
  closed.add("1").add("2");
  const left = [inBrowser("1", "earlier", 4), inBrowser("2", "beta", 2), inBrowser("2", "beta more", 3)];
  const found = { content: "later", modifiedAt: 5, older: "beta more" };
  expect(await texts.read("3", PROJECT, FILE, left)).toEqual(found);
  expect(await open().read("3", PROJECT, FILE)).toEqual(found);
  // A window that goes on after all has to send its whole text.
  const change = [{ at: 0, removed: 0, added: "x" }];
  expect(await texts.change("2", PROJECT, FILE, "b", change, 6)).toBe(false);
});

it("survives an unfinished line, and moves with its project", async () => {
  const texts = open();
  await texts.keep("1", PROJECT, FILE, { content: "a", modifiedAt: 1 }, "v");
  await texts.change("1", PROJECT, FILE, "v", [{ at: 1, removed: 0, added: "b" }], 2);
  const [project = ""] = await readdir(folder);
  const [file = ""] = await readdir(join(folder, project));
  await appendFile(join(folder, project, file), '{"changes":[{"at"');
  expect((await texts.read("1", PROJECT, FILE))?.content).toBe("ab");

  const moved = open({ ...unmovedProjects, at: () => ({ id: PROJECT, folder: "/elsewhere" }) });
  expect(await moved.find("/elsewhere", ["/elsewhere/a.txt", "/elsewhere/b.txt"])).toEqual([
    "/elsewhere/a.txt",
  ]);
});

it("keeps what two windows typed into one file apart, and gives it to the next when they are gone", async () => {
  closed.clear();
  const texts = open();
  await texts.keep("1", PROJECT, FILE, { content: "first", modifiedAt: 1 }, "a");
  expect(await texts.read("2", PROJECT, FILE)).toEqual({ content: "first", modifiedAt: 1 });
  await texts.keep("2", PROJECT, FILE, { content: "second", modifiedAt: 2 }, "b");
  expect(await texts.read("1", PROJECT, FILE)).toEqual({ content: "first", modifiedAt: 1 });
  await texts.keep("2", PROJECT, FILE, { content: "second, longer", modifiedAt: 3, older: "" }, "b");

  closed.add("1").add("2");
  const found = await texts.read("3", PROJECT, FILE);
  expect(found).toEqual({ content: "second, longer", modifiedAt: 3, older: "first" });
  // A window that dies before it has kept them leaves them where they are.
  expect(await open().read("4", PROJECT, FILE)).toEqual(found);
  await texts.keep("3", PROJECT, FILE, found, "c");
  await texts.keep("3", PROJECT, FILE, null);
  expect(await open().read("4", PROJECT, FILE)).toBeNull();
});
