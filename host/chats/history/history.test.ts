/*
 * Runs chat histories against real files in a temporary folder that is made anew for each test.
 * Edits go through `OpenHistories` to a `History`, which keeps the state in memory and adds each
 * change to `history.jsonl`. A second `OpenHistories` on the same folder shares no memory with the
 * first, so reading through it shows what a restart would find. Between the two, tests spoil,
 * replace or remove the file, make writes fail, or move the clock. Reports of trouble are gathered
 * in `damage`, which many tests check for both content and number.
 */
import { appendFile, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ChatMessage } from "../../../contract";
import { toExactJson } from "../../../contract/exactJson";
import { appendNode } from "./appendNode";
import type { History } from "./history";
import { HistoryFile } from "./historyFile";
import { applyHistoryChange, toSnapshot } from "./historyState";
import { OpenHistories } from "./openHistories";
import { StoredMessage } from "./storedMessage";
import { message } from "./testTree";

let folder: string;
let damage: string[];
/**
 * Each call starts with no history in memory. A test that wants to keep using the same memory has
 * to hold on to one result.
 */
const histories = () => new OpenHistories((what) => damage.push(what));
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "history-"));
  damage = [];
});
// A history may still be writing its file.
afterEach(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));

/**
 * The edits are all started at once, but `History` runs them in the order of the calls, so a reply
 * finds the question that was added before it. The result holds the state after each message, the
 * oldest first.
 */
const append = (history: History, ...nodes: ChatMessage[]) =>
  Promise.all(nodes.map((node) => history.edit((now) => appendNode(now, { message: node }))));
/**
 * Replaces the content of one message and leaves the number of messages as it is. `History` keeps
 * such an edit in memory if the disk fails, whereas it refuses one that adds a message.
 */
const grow = (history: History, id: string, content: string) =>
  history.edit((now) => ({
    ...now,
    messages: now.messages.map((one) => {
      if (one.id !== id) return one;
      const messageData = { ...one.message.messageData, responseContent: [{ type: "raw_text", content }] };
      return StoredMessage.of({ ...one.message, messageData } as ChatMessage);
    }),
  }));
const read = (histories: OpenHistories) =>
  histories.use(folder, async (history) => toSnapshot(await history.read()));

it("gives back after a restart exactly what it held, and goes on counting", async () => {
  const before = await histories().use(folder, async (history) => {
    await append(history, message("u1", null), message("a1", "u1"), message("u2", "a1"));
    return grow(history, "a1", "Hello");
  });
  // Three added messages and one changed reply make four edits, and each edit raises the revision
  // by one.
  expect(before.revision).toBe(4);
  const reopened = histories();
  expect(await read(reopened)).toStrictEqual(await toSnapshot(before));
  const after = await reopened.use(folder, (history) => grow(history, "a1", "Hello you"));
  expect(after.revision).toBe(5);
  expect(await read(histories())).toStrictEqual(await toSnapshot(after));
});

it("drops a last line that a crash cut off, and writes on behind the good ones", async () => {
  const file = join(folder, "history.jsonl");
  const kept = await histories().use(folder, async (history) => {
    await append(history, message("u1", null));
    return history.read();
  });
  // The text stops inside a string and has no line end, as when a write was broken off.
  await appendFile(file, '{"revision":2,"change":{"fields":{"mess');
  const reopened = histories();
  expect(await read(reopened)).toStrictEqual(await toSnapshot(kept));
  const next = await reopened.use(folder, (history) => append(history, message("a1", "u1")));
  expect(await read(histories())).toStrictEqual(await toSnapshot(next[0]));
  // A cut-off end is no damage worth telling the user about, as the edit was never completed.
  expect(damage).toEqual([]);
});

it("keeps a copy of a file that is damaged in the middle", async () => {
  await histories().use(folder, (history) => append(history, message("u1", null)));
  // A whole line follows the rubbish, so this can't pass for a write that was cut off at the end.
  await appendFile(join(folder, "history.jsonl"), 'rubbish\n{"revision":3,"change":{"fields":{}}}\n');
  const found = await read(histories());
  expect(found.messages.map(({ id }) => id)).toEqual(["u1"]);
  expect(damage).toHaveLength(1);
  expect((await readdir(folder)).some((name) => name.includes(".damaged-"))).toBe(true);
});

it("doesn't take a chat for a new one in which nothing can be read any more", async () => {
  await histories().use(folder, (history) => append(history, message("u1", null)));
  const file = join(folder, "history.jsonl");
  // The `x` spoils the first line, and the change added at the end has no fields, so it brings no
  // message back.
  const damaged = `x${await readFile(file, "utf8")}{"revision":2,"change":{"fields":{}}}\n`;
  await writeFile(file, damaged);
  const open = histories();
  // The second try shows that a failed read doesn't leave an empty history behind that later calls
  // would get.
  for (const _try of [1, 2]) await expect(read(open)).rejects.toThrow("no message in it can be read");
  expect(await readFile(file, "utf8")).toBe(damaged);
  expect(await readdir(folder)).toEqual(["history.jsonl"]);
});

it.each([
  ["a message", "the second question", ["u1", "a1", "u2", "a2"]],
  ["a message's place", '"id":"a1"', ["u1", "a1", "u2", "a2"]],
  ["the first line", '"head"', ["u1", "a1", "u2", "a2"]],
])("shows all that is sound when %s is damaged", async (_what, text, ids) => {
  const file = join(folder, "history.jsonl");
  const [first, answer, asked] = [message("u1", null), message("a1", "u1"), message("u2", "a1")];
  // Gives the question a text that can be found in the file's bytes below.
  Object.assign(asked.messageData, { variants: { original: { text: "the second question" } } });
  const last = await histories().use(folder, async (history) => {
    await append(history, first, answer, asked);
    return history.read();
  });
  // Writes the whole history anew first, so that the file has a rewritten part with the later
  // changes behind it. The damage below hits the rewritten part.
  await (await new HistoryFile(file, () => {}).prepareRewrite(last)).takePlace();
  await histories().use(folder, async (history) => {
    await append(history, message("a2", "u2"));
    await grow(history, "a2", "The second answer");
  });
  // The byte that is overwritten below is a quotation mark in each case. For `the second question`
  // it is the one just before the match, for `"head"` the first character of the match itself.
  const stored = await readFile(file);
  // Damages a single character, so that the line isn't JSON any more.
  stored[stored.indexOf(text) - 1 + (text.startsWith('"') ? 1 : 0)] = 1;
  await writeFile(file, stored);

  const open = histories();
  const found = await read(open);
  expect(found.messages.map(({ id }) => id)).toEqual(ids);
  expect(found.activeBranchPath).toEqual(ids);
  expect(JSON.stringify(found.messages[0])).toContain('"u1"');
  // This text was added behind the damaged place, so the changes there must still have been
  // applied.
  expect(JSON.stringify(found.messages[3])).toContain("The second answer");
  expect(damage).toEqual([expect.stringContaining("A copy of its file was kept.")]);
  // `flush` starts a rewrite of an outgrown file but doesn't wait for it, hence the loop until the
  // history is no longer busy.
  await open.use(folder, async (history) => {
    await history.flush();
    while (history.isBusy) await new Promise((resolve) => setTimeout(resolve, 5));
  });
  // What was rescued has to be readable from the file without a second report.
  expect(await read(histories())).toEqual(found);
  expect(damage).toHaveLength(1);
});

it.each([0, 1, 2])("shows the other messages when line %s of a young chat is damaged", async (damaged) => {
  const file = join(folder, "history.jsonl");
  await histories().use(folder, (history) =>
    append(history, message("u1", null), message("a1", "u1"), message("u2", "a1"), message("a2", "u2")),
  );
  const lines = (await readFile(file, "utf8")).split("\n");
  // Changes the first character only, so the line keeps its length and the other lines stay where
  // they are.
  lines[damaged] = `?${lines[damaged].slice(1)}`;
  await writeFile(file, lines.join("\n"));

  const found = await read(histories());
  const ids = ["u1", "a1", "u2", "a2"];
  expect(found.messages.map(({ id }) => id)).toEqual(ids);
  expect(found.activeBranchPath).toEqual(ids);
  // Who wrote each message is still known, even for the one whose text was lost.
  expect(found.messages.map(({ isUser }) => isUser)).toEqual([true, false, true, false]);
  expect(JSON.stringify(found.messages[damaged])).toContain("was damaged on the disk");
  expect(damage).toHaveLength(1);
});

it("reads a chat of the former form as it is, and writes it anew after its next change", async () => {
  const file = join(folder, "history.jsonl");
  const kept = await histories().use(folder, async (history) => {
    const start = await history.read();
    await append(history, message("u1", null), message("a1", "u1"), message("u2", "a1"));
    await grow(history, "a1", "Hello");
    const now = await history.read();
    // Rebuilds the older form, one change per line, from the changes that `history` remembers.
    // This has to happen while the same history is open, because a reopened one remembers none.
    // The revisions count from 1, as the chat started empty.
    const lines = history
      .changesUpTo(now, start.revision)
      ?.map((change, index) => `${toExactJson({ revision: index + 1, change })}\n`);
    await writeFile(file, lines?.join("") ?? "");
    return toSnapshot(now);
  });
  const former = await readFile(file, "utf8");
  // The second file of a rewrite that was cut short.
  await writeFile(`${file}.next`, former.slice(0, 100));
  const open = histories();
  expect(await read(open)).toStrictEqual(kept);
  // Reading alone must leave the file as it was, byte for byte.
  expect(await readFile(file, "utf8")).toBe(former);

  const [last] = await open.use(folder, (history) => append(history, message("a2", "u2")));
  expect(await read(histories())).toStrictEqual(await toSnapshot(last));
  await open.use(folder, (history) => history.flush());
  // The rewrite goes on after `flush` has resolved, so the file is polled until no line holds a
  // change.
  await expect.poll(() => readFile(file, "utf8")).not.toContain('"change"');
  expect(await read(histories())).toStrictEqual(await toSnapshot(last));
  expect(damage).toEqual([]);
});

it("shows of a damaged chat of the former form what stood before the damage", async () => {
  const added = (id: string, at: number) => ({ splice: { at, removed: 0, inserted: [message(id, null)] } });
  const lines = ["u1", "u2", "u3"].map((id, at) =>
    toExactJson({ revision: at + 1, change: { fields: { messages: added(id, at) } } }),
  );
  // The third line is sound, but it inserts at index 2 and so builds on the second, which can't be
  // read. Only `u1` is left.
  await writeFile(join(folder, "history.jsonl"), `${lines[0]}\n?${lines[1]}\n${lines[2]}\n`);
  expect((await read(histories())).messages.map(({ id }) => id)).toEqual(["u1"]);
  expect(damage).toEqual([expect.stringContaining("A copy of its file was kept.")]);
});

it.each([
  ["is full", "ENOSPC", "is full. Free some space"],
  ["takes no writes", "EROFS", "Nothing can be written in"],
  ["is away", "ENOENT", "no such place"],
  ["doesn't answer", "ETIMEDOUT", "no such place"],
])(
  "keeps a reply while the disk %s and says so, takes no new message, and writes it afterwards",
  async (_, code, words) => {
    const open = histories();
    await open.use(folder, (history) => append(history, message("u1", null), message("a1", "u1")));
    // The spy sits on the prototype, so it also catches the file of the history that is already
    // open.
    const full = vi.spyOn(HistoryFile.prototype, "add");
    full.mockRejectedValue(Object.assign(new Error("no such place"), { code }));
    try {
      await open.use(folder, async (history) => {
        await grow(history, "a1", "Hello");
        await grow(history, "a1", "Hello you");
        // This edit would make three messages out of two, so it fails, while the two before it
        // were kept in memory.
        await expect(append(history, message("u2", "a1"))).rejects.toThrow(words);
        // `flush` passes the error on as it was thrown, so its text is the same for all four
        // codes.
        await expect(history.flush()).rejects.toThrow("no such place");
      });
    } finally {
      full.mockRestore();
    }
    // Two changes were held back, but only the first one to wait is reported.
    expect(damage).toEqual([expect.stringMatching(`can't be saved.*${words}`)]);
    const held = await read(open);
    expect(JSON.stringify(held)).toContain("Hello you");
    // The kept changes are written in the background once `add` works again, so a fresh reader has
    // to ask repeatedly.
    await expect.poll(() => read(histories())).toStrictEqual(held);
  },
);

it("writes everything anew when the file was cleaned away, also of a chat that has rested", async () => {
  const open = histories();
  await open.use(folder, (history) => append(history, message("u1", null)));
  // Puts the clock 20 minutes ahead while another chat is opened, so that the first one counts as
  // long unused.
  const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() + 20 * 60_000);
  await open.use(join(folder, "other"), async () => {});
  clock.mockRestore();
  await rm(join(folder, "history.jsonl"));
  // Writing only this change would lose `u1`, which went with the file.
  const last = await open.use(folder, (history) => append(history, message("a1", "u1")));
  expect(await read(histories())).toStrictEqual(await toSnapshot(last[0]));
});

it("takes up a backup that was put in the file's place, and loses nothing when that happens during a turn", async () => {
  const file = join(folder, "history.jsonl");
  const open = histories();
  await open.use(folder, (history) => append(history, message("u1", null)));
  const backup = await readFile(file);
  await open.use(folder, (history) => append(history, message("a1", "u1")));
  const later = await readFile(file);
  await writeFile(file, backup);
  // The backup has one message and the memory had two, so the file has won here.
  expect((await open.read(folder)).messages).toHaveLength(1);
  await open.use(folder, (history) => append(history, message("a2", "u1")));

  // Now the file is replaced while the history is in use. This one holds `a1` but not `a2`.
  await writeFile(file, later.subarray(0, -1));
  // `u2` names `a2` as its parent, which only the memory has. The edit would be refused if the
  // state were taken from the new file.
  const [last] = await open.use(folder, (history) => append(history, message("u2", "a2")));
  expect(await read(histories())).toStrictEqual(await toSnapshot(last));
  const [copy] = (await readdir(folder)).filter((name) => name.includes("replaced"));
  // The file that lost is kept unchanged under another name, and the report names it.
  expect(await readFile(join(folder, copy))).toEqual(later.subarray(0, -1));
  expect(damage).toEqual([expect.stringContaining(copy)]);
});

it("starts the file anew when its changes have outgrown the messages", async () => {
  const file = join(folder, "history.jsonl");
  const open = histories();
  const last = await open.use(folder, async (history) => {
    await append(history, message("u1", null), message("a1", "u1"));
    // Each reply is 1000 characters long and replaces the one before. After 29 rounds the file has
    // grown with every change, while the chat still holds just one such reply.
    for (let size = 1; size < 30; size++) await grow(history, "a1", `${size}`.padEnd(1000, "x"));
    const full = (await stat(file)).size;
    await history.flush();
    while (history.isBusy) await new Promise((resolve) => setTimeout(resolve, 5));
    expect((await stat(file)).size).toBeLessThan(full / 10);
    return grow(history, "a1", "end");
  });
  expect(await read(histories())).toStrictEqual(await toSnapshot(last));
  // The last line ends with a line break too, so seven parts mean six lines and an empty rest.
  expect((await readFile(file, "utf8")).split("\n")).toHaveLength(7);
});

it("tells which changes lead from an older revision to a newer one", async () => {
  await histories().use(folder, async (history) => {
    // `old` is the state after `u1` alone, at revision 1. The reply and its growth lead to
    // revision 3, which makes two changes.
    const [old] = await append(history, message("u1", null), message("a1", "u1"));
    const now = await grow(history, "a1", "Hello");
    const changes = history.changesUpTo(now, old.revision) ?? [];
    const { revision } = now;
    const content = changes.reduce(applyHistoryChange, old);
    expect(await toSnapshot({ ...content, revision })).toEqual(await toSnapshot(now));
    expect(changes).toHaveLength(2);
    expect(history.changesUpTo(now, revision)).toEqual([]);
    // Revision 4 doesn't exist yet, so there is no answer. This differs from the empty list for a
    // reader who is up to date.
    expect(history.changesUpTo(now, revision + 1)).toBeUndefined();
  });
  await histories().use(folder, async (history) => {
    // Changes are remembered in memory only. After reopening, the oldest known revision is 3, so a
    // reader at revision 1 needs the whole history.
    expect(history.changesUpTo(await history.read(), 1)).toBeUndefined();
  });
});

it("lets go of the histories that weren't used for longest, and never of one in use", async () => {
  // With a limit of 1, a single message is already too much, so only being in use can keep a
  // history open.
  const open = new OpenHistories((what) => damage.push(what), 1);
  const inUse = open.use(join(folder, "a"), async (history) => {
    await append(history, message("u1", null));
    await open.use(join(folder, "b"), (other) => append(other, message("u1", null)));
    // Asks for `a` again while the outer call still uses it. A second object for the same file
    // would have its own state and its own order of writes.
    return open.use(join(folder, "a"), async (same) => same === history);
  });
  expect(await inUse).toBe(true);
  const later = await open.use(join(folder, "a"), (history) => history.read());
  expect(later.messages).toHaveLength(1);
});

it("lets go of a history that nobody has used for a while when there are many", async () => {
  const { size } = await histories().use(folder, async (history) => {
    await append(history, message("u1", null));
    return history;
  });
  // Three chats of one message each come to about 3 × `size`, which is below this limit. What lets
  // `a` go is therefore the time it has rested.
  const open = new OpenHistories((what) => damage.push(what), 5 * size);
  const theOne = (name: string) =>
    open.use(join(folder, name), async (history) => {
      // Only a new chat gets a message, so a later visit doesn't change the file's size.
      if (history.size === 0) await append(history, message("u1", null));
      return history;
    });
  const [old, recent] = [await theOne("a"), await theOne("b")];
  const now = performance.now();
  // `b` is used again at 10 minutes. When `c` is opened at 20, `a` has rested for 20 minutes and
  // `b` for only 10.
  const clock = vi.spyOn(performance, "now").mockReturnValue(now + 10 * 60_000);
  await theOne("b");
  clock.mockReturnValue(now + 20 * 60_000);
  await theOne("c");
  clock.mockRestore();
  expect(await theOne("b")).toBe(recent);
  // A different object shows that `a` was let go and read from its file again.
  expect(await theOne("a")).not.toBe(old);
});

it("lets nothing be written to a chat that was taken away", async () => {
  const open = histories();
  await open.use(folder, async (history) => {
    await append(history, message("u1", null));
    // The step returns true, which marks the history as ended. The callback still holds the old
    // object, and its next edit has to fail rather than make the file again.
    await open.end(folder, () => rm(folder, { recursive: true }).then(() => true));
    await expect(grow(history, "u1", "late")).rejects.toThrow("deleted");
  });
  // The same folder now gives a new, empty history that starts at revision 0.
  expect((await read(open)).revision).toBe(0);
});
