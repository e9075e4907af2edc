/*
 * Tests the store of unsaved texts on a real temporary folder. Windows are just ids, and a window
 * counts as open unless its id is in `closed`. Calling `open` again gives a store that shares the
 * files but none of the memory, as after a restart of the host, so what it reads must have been on
 * disk.
 */
import { appendFile, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { openUnsavedTexts } from "./unsavedTexts";

const PROJECT = { id: "/home/me/project", folder: "/home/me/project" };
const FILE = "a.txt";
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-unsaved-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

/**
 * Shared by all tests here, so those that need open windows clear it first.
 */
const closed = new Set<string>();
const open = () => openUnsavedTexts(folder, { isOpen: (id) => !closed.has(id), reportDamage: console.error });

it("puts a large text together from its pieces, or keeps what it had", async () => {
  const texts = open();
  // "äb" has two letters but three bytes. The stored length is in bytes, so a length in letters
  // would cut the text short.
  texts.addPart("1", PROJECT, FILE, "v", "äb");
  const whole = { content: "äbc\ndef", modifiedAt: 1, baseLength: 3 };
  await texts.keep("1", PROJECT, FILE, { ...whole, content: "c\ndef" }, "v", 1);
  // The first `keep` used up the pieces, so none is there for version "w" although one is
  // expected. The error comes before anything is written, and the stored text stays.
  await expect(texts.keep("1", PROJECT, FILE, { content: "end", modifiedAt: 2 }, "w", 1)).rejects.toThrow(
    "missing",
  );
  expect(await open().read("1", PROJECT, FILE)).toEqual(whole);
  await texts.keep("1", PROJECT, FILE, null);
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
  // Window 1 keeps "later", since 5 is newer than 4. Window 2 goes from time 1 to 2 and then 3.
  const left = [inBrowser("1", "earlier", 4), inBrowser("2", "beta", 2), inBrowser("2", "beta more", 3)];
  expect(await texts.read("3", PROJECT, FILE, left)).toEqual({ content: "later", modifiedAt: 5 });
  // Window 3 has no copy of its own yet. Discarding the text deletes the copy of window 1 that it
  // was shown, so the text of window 2 comes next.
  await texts.keep("3", PROJECT, FILE, null);
  expect(await open().read("3", PROJECT, FILE)).toEqual({ content: "beta more", modifiedAt: 3 });
});

it("reads the changes that earlier versions added, up to an unfinished one, and moves with its project", async () => {
  const texts = open();
  await texts.keep("1", PROJECT, FILE, { content: "ac", modifiedAt: 1 }, "v");
  const [project = ""] = await readdir(folder);
  const [file = ""] = await readdir(join(folder, project));
  const changes = [{ at: 1, removed: 1, added: "b" }];
  // The second line has no line break at its end, so it's skipped. The first one turns "ac" into
  // "ab".
  await appendFile(
    join(folder, project, file),
    `${JSON.stringify({ changes, modifiedAt: 2 })}\n{"changes":[{"at"`,
  );
  expect(await texts.read("1", PROJECT, FILE)).toMatchObject({ content: "ab", modifiedAt: 2 });

  // The stored files are found by the project's `id` alone, so another `folder` makes no
  // difference.
  expect(await open().find({ ...PROJECT, folder: "/elsewhere" }, [FILE, "b.txt"])).toEqual([FILE]);
});

it("keeps what two windows typed into one file apart, and gives it to the next when they are gone", async () => {
  closed.clear();
  const texts = open();
  await texts.keep("1", PROJECT, FILE, { content: "first", modifiedAt: 1 }, "a");
  const first = { content: "first", modifiedAt: 1 };
  expect(await texts.read("2", PROJECT, FILE)).toEqual(first);
  // Window 2 only shows what window 1 has stored, with the same time, so nothing is written.
  // Otherwise the next `read` would return its own older copy.
  await texts.keep("2", PROJECT, FILE, first, "b");
  await texts.keep("1", PROJECT, FILE, { content: "first, changed", modifiedAt: 2 }, "a");
  expect(await texts.read("2", PROJECT, FILE)).toEqual({ content: "first, changed", modifiedAt: 2 });
  await texts.keep("1", PROJECT, FILE, first, "a");
  await texts.keep("2", PROJECT, FILE, { content: "second", modifiedAt: 3 }, "b");
  // A window's own text comes first, even though that of window 2 is newer (3 against 1).
  expect(await texts.read("1", PROJECT, FILE)).toEqual({ content: "first", modifiedAt: 1 });
  await texts.keep("2", PROJECT, FILE, { content: "second, longer", modifiedAt: 4 }, "b");

  closed.add("1").add("2");
  const found = await texts.read("3", PROJECT, FILE);
  expect(found).toEqual({ content: "second, longer", modifiedAt: 4 });
  // Window 3 hasn't stored the text yet, so another window still finds it.
  expect(await open().read("4", PROJECT, FILE)).toEqual(found);
  // Once window 3 has its own copy, that of window 2 is deleted. Discarding then leaves only the
  // text of window 1.
  await texts.keep("3", PROJECT, FILE, found, "c");
  await texts.keep("3", PROJECT, FILE, null);
  expect(await texts.read("4", PROJECT, FILE)).toEqual(first);
  await texts.keep("4", PROJECT, FILE, null);
  expect(await open().read("4", PROJECT, FILE)).toBeNull();
});
