/*
 * Runs UnsentMessages on a fresh temporary folder for each test and checks which page gets a
 * chat's messages as pages come and go. `pages` stands for what is open: a test closes or reloads
 * a page by assigning another array. `find` opens the chat as a given page and reduces the answer
 * to texts. It isn't a mere query, since it hands abandoned messages to the calling page and
 * deletes those already in the chat, so the order of calls within a test matters.
 */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { BrowserCopy } from "../../contract";
import type { Caller } from "../channels";
import { UnsentMessages } from "./unsentMessages";

const page = (windowId: string, pageId: string): Caller => ({ windowId, pageId });
/**
 * The first two share window "1" but not the page, as after a reload; the third is a page in
 * another window.
 */
const [first, reloaded, second] = [page("1", "a"), page("1", "b"), page("2", "c")];

let folder: string;
let pages: Caller[];
let messages: UnsentMessages;
const start = () => {
  // Both functions look at `pages` when they are called, so assigning a new array takes effect
  // without another `start()`.
  const windows = {
    has: (id: string) => pages.some(({ pageId }) => pageId === id),
    isOpen: (id: string) => pages.some(({ windowId }) => windowId === id),
  };
  messages = new UnsentMessages(folder, windows, console.error);
};
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "unsent-"));
  pages = [first, second];
  start();
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

/**
 * Goes on counting across the tests, so a message made later is newer, without relying on the
 * clock.
 */
let time = 0;
const message = (id: string, text: string | null, includes?: string[]) => ({
  id,
  draft: text === null ? null : { text },
  modifiedAt: ++time,
  includes,
});
const find = async (by: Caller, copies: BrowserCopy[] = [], inChat: string[] = []) => {
  const { left, elsewhere } = await messages.findDrafts("c", copies, by, async (ids) =>
    ids.filter((id) => inChat.includes(id)),
  );
  return [left.map(({ draft }) => draft?.text), elsewhere?.draft?.text];
};

it("leaves a message with its page, and then gives it to the next one of its window, once", async () => {
  await messages.send("c", message("sent", "Hello"), first);
  await messages.write("c", message("draft", "and"), first);
  await messages.write("c", message("draft", "and more"), first);
  expect(await find(first)).toEqual([[], undefined]);
  expect(await find(second)).toEqual([[], "and more"]);
  pages = [reloaded, second];
  // A new instance on the same folder shows that the messages come from the disk. Page "a" is
  // gone, but window "1" is still open, so the second window may not take them over; they wait for
  // the reloaded page.
  start();
  expect(await find(second)).toEqual([[], "and more"]);
  expect(await find(reloaded)).toEqual([["Hello", "and more"], undefined]);
  expect(await find(reloaded)).toEqual([[], undefined]);
  // Naming "sent" in `includes` deletes that message, so its text isn't given back twice.
  await messages.write("c", message("draft", "Hello\nand more", ["sent"]), reloaded);
  pages = [second];
  expect(await find(second)).toEqual([["Hello\nand more"], undefined]);
});

it("takes what a second window only shows for the same message", async () => {
  const written = message("a", "Hello");
  // `copyOf` keeps the time of `written`, while the copy itself gets a later one. `send` compares
  // the former to see whether the original has changed.
  const copy = (id: string) => ({ ...message(id, "Hello"), copyOf: written });
  const open = [...pages];
  const reopen = async () => {
    // With no page open, everything stored is abandoned. The copy "b" is then deleted and only its
    // original "a" is handed over.
    pages = [];
    const found = await find(reloaded);
    pages = open;
    return found;
  };
  await messages.write("c", written, first);
  await messages.write("c", copy("b"), second);
  expect(await reopen()).toEqual([["Hello"], undefined]);

  await messages.write("c", copy("b"), second);
  // Emptying the original also deletes the copies that point to it.
  await messages.write("c", message("a", null), first);
  expect(await messages.hasDraft("c")).toBe(false);

  await messages.write("c", written, first);
  await messages.write("c", copy("b"), second);
  // "a" still has the time noted in `copyOf`, so it counts as sent along with "b" and is deleted.
  expect(await messages.send("c", copy("b"), second)).toEqual(["b", "a"]);
  expect(await messages.hasDraft("c")).toBe(false);
  await messages.drop("c", ["b"]);

  // If the first window goes on writing the message, the second one's copy is sent alone.
  await messages.write("c", written, first);
  await messages.write("c", copy("b"), second);
  await messages.write("c", message("a", "Hello there"), first);
  expect(await messages.send("c", copy("b"), second)).toEqual(["b"]);
  expect(await find(second)).toEqual([[], "Hello there"]);
  await messages.drop("c", ["a", "b"]);

  // Once the first window has closed, the second window's changed copy replaces the message.
  await messages.write("c", written, first);
  await messages.write("c", copy("b"), second);
  pages = [second];
  // This text has no `copyOf`, so "b" is now a draft of its own. Window "1" is closed, so "a" is
  // deleted.
  await messages.write("c", message("b", "Hello you"), second);
  expect(await reopen()).toEqual([["Hello you"], undefined]);
});

it("gives nothing back that is in the chat, was emptied or was removed", async () => {
  for (const id of ["said", "emptied", "removed", "left"]) await messages.send("c", message(id, id), first);
  await messages.write("c", message("emptied", null), first);
  await messages.drop("c", ["removed"]);
  pages = [second];
  expect(await find(second, [], ["said"])).toEqual([["left"], undefined]);
  await messages.drop("c", ["left"]);
  // Once the last message is dropped, the chat's file is removed rather than left empty.
  expect(await readdir(folder)).toEqual([]);
});

it("takes what a browser has kept of a message, unless it knows a later state", async () => {
  const copy = (id: string, text: string | null): BrowserCopy => ({ ...message(id, text), windowId: "3" });
  // Made before the writes below, so these copies have the lower times: "a" loses to the stored
  // "later".
  const old = [copy("a", "early"), copy("said", "said")];
  await messages.write("c", message("a", "later"), first);
  await messages.write("c", message("b", "early"), first);
  await messages.write("c", message("gone", "gone"), first);
  pages = [second];
  const copies = [...old, copy("b", "later still"), copy("gone", null), copy("new", "new")];
  expect(await find(second, copies, ["said"])).toEqual([["later", "later still", "new"], undefined]);
});

it("takes a message once that came back and is part of a later one, in whatever order the browser names them", async () => {
  const sent = { ...message("sent", "Hello"), windowId: "3" };
  const draft = { ...message("draft", "Hello\nand more", ["sent"]), windowId: "3" };
  // Copies are added by time, not as listed. Added last, "sent" would stay beside the draft that
  // contains it.
  expect(await find(second, [draft, sent])).toEqual([["Hello\nand more"], undefined]);
});

it("knows for whom an attachment, or the chat, is still needed", async () => {
  const draft = { text: "", attachments: [{ mediaRef: "x.png" }] };
  const has = (windowId: string) => messages.hasAttachment("c", "x.png", windowId);
  await messages.write("c", { ...message("a", ""), draft }, first);
  // A window's own draft doesn't count for that window, only for others. Once sent, it counts for
  // every window.
  expect([await has("1"), await has("2"), await messages.isNeeded("c", "1")]).toEqual([false, true, false]);
  await messages.send("c", { ...message("a", ""), draft }, first);
  expect([await has("1"), await messages.isNeeded("c", "1"), await messages.hasDraft("c")]).toEqual([
    true,
    true,
    false,
  ]);
  // Taking the message back makes it a draft of window "2", whichever window sent it.
  expect(await messages.takeBack("c", "a", second)).toEqual(draft);
  expect([await has("2"), await messages.hasDraft("c")]).toEqual([false, true]);
});
