/*
 * Runs the host's review of a chat's changes against real files: a chat writes, the user decides,
 * reverts or undoes, and the tests then read the bytes on disk, the review list and the answers.
 * Writes go through `changes.writeForChat` or `chatWrites`, while a plain `writeFile` stands for
 * somebody else's work. A call of `list()` makes the host take note of the text on disk, so
 * whether it comes before or after such a write often decides if a later revert merges or refuses.
 * `start()` begins a new host on the same stored data, which is how the tests imitate a restart or
 * a killed host. The tests share `chatId`, `folder` and the `events` array, which some of them
 * empty in place.
 */
import { chmod, lstat, mkdir, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, it, vi } from "vitest";
import {
  type AcceptedMap,
  type DeletedSnapshotRow,
  lastReplyOf,
  type ReviewSnapshotEntry,
} from "../../contract";
import {
  at,
  CALLER,
  changes,
  chatId,
  chatWrites,
  events,
  fcs,
  folder,
  list,
  start,
  startAWeekLater,
} from "../../tests/support/reviewedFiles";
import { writeProjectFile } from "../disk/writeFile";

/**
 * Announces the content "whole\n" but fails before it's written. What `write` does first stays on
 * disk, so a test can leave the file untouched or half changed.
 */
const chatFails = (name: string, write = async () => {}) =>
  changes.writeForChat({ chatId, filePath: at(name), content: "whole\n" }, async () => {
    await write();
    throw new Error("disk full");
  });

it("takes a file back to its very bytes, and forth again", async () => {
  // The byte 0xe9 followed by 0x0d isn't valid UTF-8, so a way back through UTF-8 text would give
  // other bytes. That's why the test compares buffers and not strings.
  const before = Buffer.from([0xef, 0xbb, 0xbf, 0x63, 0x61, 0x66, 0xe9, 0x0d, 0x0a]);
  const after = Buffer.from([0x74, 0x68, 0xe9, 0x0d, 0x0a]);
  await writeFile(at("old.txt"), before);
  // The mode before the chat's first write differs from the one set after its last write, so the
  // revert has to bring back 0o750 and its undo 0o600, each together with the matching bytes.
  await chmod(at("old.txt"), 0o750);
  await chatWrites("old.txt", "first try");
  await chatWrites("old.txt", after);
  await chmod(at("old.txt"), 0o600);
  // The event "fcs:updated" is delayed, so its place among the others varies.
  const captured = events.filter((event) => event !== "fcs:updated");
  expect(captured.slice(0, 2)).toEqual(["fcs:captured currentChatWrite", "fcs:captured currentChatWrite"]);

  const reverted = await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("old.txt") });
  // The previous content is given as text, with 0xe9 read as "é", although the undo below must
  // still give back the single byte and not its UTF-8 form.
  expect(reverted).toMatchObject({ reverted: true, previousOnDiskContent: "thé\r\n" });
  expect(await readFile(at("old.txt"))).toEqual(before);
  // The mask drops the bits for the file type, which `mode` also contains.
  expect((await stat(at("old.txt"))).mode & 0o777).toBe(0o750);
  expect(await list()).toEqual([]);

  // The revert removes the file's row from the list and hands it to the caller. Both the row and
  // the previous content go back into `fcs:restoreSnapshot`, which needs them to undo the revert.
  const { deletedRow, previousOnDiskContent } = reverted;
  if (!deletedRow) throw new Error("can't be undone");
  await fcs["fcs:restoreSnapshot"](CALLER, {
    chatId,
    filePath: at("old.txt"),
    ...deletedRow,
    previousOnDiskContent,
  });
  expect(await readFile(at("old.txt"))).toEqual(after);
  expect((await stat(at("old.txt"))).mode & 0o777).toBe(0o600);
  expect(await list()).toMatchObject([{ filePath: at("old.txt"), added: 1, removed: 1 }]);
});

it("counts changed lines, and lists what the chat made and deleted", async () => {
  await writeFile(at("a.c"), "int a;\nint b;\n");
  await writeFile(at("gone.c"), "int g;\n");
  // Indentation counts as a change: neither old line is found among the three new ones, which
  // gives 3 added and 2 removed.
  await chatWrites("a.c", "  int a;\nint c;\nint d;\n");
  await chatWrites("new.c", "x\ny\n");
  await chatWrites("gone.c", null);
  // A file that the chat both made and deleted ends as it began, with nothing on disk. It keeps
  // its row but isn't listed, hence 4 rows and 3 visible below.
  await chatWrites("same.c", "x");
  await chatWrites("same.c", null);
  expect(await list()).toMatchObject([
    { filePath: at("a.c"), added: 3, removed: 2, baselineExisted: true },
    { filePath: at("new.c"), added: 2, removed: 0, baselineExisted: false, baselineContent: "" },
    { filePath: at("gone.c"), removed: 1, currentContent: null },
  ]);
  // The totals are sums over the three listed files: 3 + 2 + 0 lines added, and 2 + 0 + 1 removed.
  expect(await fcs["fcs:stats"](CALLER, { chatId })).toEqual({
    rows: 4,
    visible: 3,
    pendingVisible: 3,
    totalAdded: 5,
    totalRemoved: 3,
  });
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(answers.map(({ reverted }) => reverted)).toEqual([true, true, true]);
  expect(await readFile(at("gone.c"), "utf8")).toBe("int g;\n");
  // A file without a baseline is deleted by the revert and not left behind empty.
  await expect(stat(at("new.c"))).rejects.toThrow("ENOENT");
});

it("takes back the folders that were made for a file, unless others use them", async () => {
  // This folder exists before the chat writes, so it must survive the revert even though the chat
  // worked in it.
  await mkdir(at("src"));
  for (const name of ["src/a/b/c.txt", "src/a/b/d.txt", "src/a/e/f.txt", "src/d/e.txt"]) {
    await changes.writeForChat({ chatId, filePath: at(name), content: "x" }, async () => {
      // The folders are made inside the write, after `writeForChat` has been called, so they come
      // into being as part of the chat's change and can be taken back with it.
      await mkdir(dirname(at(name)), { recursive: true });
      await writeFile(at(name), "x");
    });
  }
  // Somebody else's file, even an empty one, keeps `src/d` alive. In `src/a`, nothing remains once
  // the three files are gone, so that whole branch goes, including `b` and `e`.
  await writeFile(at("src/d/mine.txt"), "");
  await list();
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await readdir(at("src"), { recursive: true })).toEqual(["d", join("d", "mine.txt")]);
});

it("tells once what was taken back or put back, unless the chat has written it anew or nothing is left to tell", async () => {
  // Each name stands for one outcome: reverted for good, reverted and undone, and reverted and
  // then written anew by the chat. Only the first is news for the model.
  for (const name of ["kept", "undone", "rewritten"]) await chatWrites(name, "x\n");
  await list();
  const results = await fcs["fcs:revertAll"](CALLER, { chatId });
  // The answers follow the order in which the files were written, so index 1 is the file "undone".
  const { deletedRow, previousOnDiskContent } = results[1];
  const undone = {
    chatId,
    filePath: at("undone"),
    ...(deletedRow as DeletedSnapshotRow),
    previousOnDiskContent,
  };
  await fcs["fcs:restoreSnapshot"](CALLER, undone);
  await chatWrites("rewritten", "y\n");
  const turn = { chatId, turnToken: "1" };
  // `isGone` is set because the chat had made the file, so taking the change back removed it.
  const news = [{ filePath: at("kept"), isPutBack: false, isGone: true }];
  expect(await fcs["fcs:takeNews"](CALLER, turn)).toEqual(news);
  // Without `noteTold`, the next turn gets the same news, since the message of the first may not have been sent.
  expect(await fcs["fcs:takeNews"](CALLER, { ...turn, turnToken: "2" })).toEqual(news);
  await fcs["fcs:noteTold"](CALLER, { ...turn, turnToken: "2" });
  // Once the news is noted as told under one token, the other token gets nothing either.
  expect(await fcs["fcs:takeNews"](CALLER, turn)).toEqual([]);
});

it("tells what the review leaves of a file, and nothing when all is as the model knows it", async () => {
  const filePath = at("a.txt");
  await writeFile(filePath, "1\n2\n3\n");
  // This makes two changes: number 0 turns "1" into "one", and number 1 turns "3" into "three".
  // The maps below use these numbers as keys, with false for a rejected change.
  await chatWrites("a.txt", "one\n2\nthree\n");
  // Applies the decisions one after another and asks for news only at the end, then notes it as
  // told. So each result is the difference from what the previous call told, not from the chat's
  // own text.
  const newsAfter = async (...all: AcceptedMap[]) => {
    for (const decisions of all) {
      await list();
      // Without `content`, the host works out the text from the decisions. `{ 1: false }` gives
      // "one\n2\n3\n", whatever was decided before.
      await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [{ filePath, decisions }] });
    }
    const turn = { chatId, turnToken: JSON.stringify(all) };
    const news = await fcs["fcs:takeNews"](CALLER, turn);
    await fcs["fcs:noteTold"](CALLER, turn);
    return news;
  };
  const partly = { filePath, isPutBack: false, isPartial: true };
  const putBack = { filePath, isPutBack: true };
  const takenBack = { filePath, isPutBack: false };
  expect(await newsAfter({ 1: false })).toEqual([partly]);
  // The rejection is undone and made again before anybody asks, so the file is back at what the
  // model was last told.
  expect(await newsAfter({}, { 1: false })).toEqual([]);
  expect(await newsAfter({ 0: false, 1: false })).toEqual([takenBack]);
  // Before this, both changes were rejected. Now change 0 is in the file again while change 1
  // stays out, which takes two pieces of news, the general one first.
  expect(await newsAfter({ 1: false })).toEqual([putBack, partly]);
  expect(await newsAfter({ 0: false, 1: false })).toEqual([takenBack]);
  expect(await newsAfter({})).toEqual([putBack]);
});

it("tells of a file whose every change was rejected also when all is reverted after that", async () => {
  await chatWrites("made.txt", "x\n");
  await list();
  const file = { chatId, filePath: at("made.txt") };
  // Rejecting the only change of a file that the chat made leaves no text and no file. The row
  // stays, however, so `fcs:revertAll` still finds something to revert.
  await fcs["fcs:writeReviewMerged"](CALLER, { ...file, content: "", decisions: { 0: false } });
  const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId });
  const news = [{ filePath: at("made.txt"), isPutBack: false, isGone: true }];
  expect(await fcs["fcs:takeNews"](CALLER, { chatId, turnToken: "1" })).toEqual(news);
  const undone = { ...file, ...(deletedRow as DeletedSnapshotRow), previousOnDiskContent: null };
  await fcs["fcs:restoreSnapshot"](CALLER, undone);
  // Undoing the revert brings back only the row, in which the change is still rejected. The file
  // stays gone, and as nothing was noted as told, the same news is due.
  expect(await fcs["fcs:takeNews"](CALLER, { chatId, turnToken: "2" })).toEqual(news);
});

it("never writes over what somebody else changed", async () => {
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  await list();
  // This write comes after the last `list()`, so the host hasn't seen the text when it's asked to
  // revert.
  await writeFile(at("a.txt"), "mine\n");
  // Emptied in place, since the array is shared with the code that fills it. The check below then
  // can't be met by an earlier event.
  events.length = 0;
  const file = { chatId, filePath: at("a.txt") };
  // A call for a single file rejects its promise, while `fcs:revertAll` answers for each file and
  // reports the refusal as `reverted: false`.
  await expect(fcs["fcs:revertFile"](CALLER, file)).rejects.toThrow("has changed meanwhile");
  await expect(fcs["fcs:writeReviewMerged"](CALLER, { ...file, content: "1\n" })).rejects.toThrow();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: false }]);
  expect(events).toContain("fcs:captured externalChange");
  expect(await readFile(at("a.txt"), "utf8")).toBe("mine\n");
});

it("says that a deleted file can't be brought back when its stored text is lost", async () => {
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", null);
  const stored = join(folder, "data", "file-changes", chatId);
  // The text from before the deletion exists only in this stored copy, as the file itself is gone.
  // The revert must give a reason and not claim success or make an empty file.
  for (const name of await readdir(stored)) if (name.endsWith(".baseline")) await rm(join(stored, name));
  const reason = expect.stringContaining("is gone");
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: false, reason }]);
});

it("takes back a file that the chat wrote by two names, and leaves the link", async () => {
  await writeFile(at("a.txt"), "1\n2\n");
  await symlink("a.txt", at("link.txt"));
  await chatWrites("link.txt", "one\n2\n");
  await chatWrites("a.txt", "one\ntwo\n");
  expect(await list()).toMatchObject([{ added: 2, removed: 2 }]);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n");
  // `lstat` looks at the link itself. `stat` would follow it and couldn't tell whether the revert
  // had put a plain file in its place.
  expect((await lstat(at("link.txt"))).isSymbolicLink()).toBe(true);
});

it("keeps apart what several chats write into one file at once, also beside a command", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
  // Replaces one line as a chat would, and tries again from a fresh read when another write came
  // first. The line must still be in the file, or `replace` would change nothing.
  const replaceLine = async (chat: string, line: string, by: string) => {
    const before = await readFile(at("a.txt"), "utf8");
    const content = before.replace(`${line}\n`, `${by}\n`);
    // The content was made from `before`, so writing it over a newer text would drop the other
    // chat's line. The check turns that into an error, which the `catch` below answers with
    // another try.
    const check = async () => {
      if ((await readFile(at("a.txt"), "utf8")) !== before) throw new Error("changed meanwhile");
    };
    await changes
      .writeForChat({ chatId: chat, filePath: at("a.txt"), content }, () =>
        writeProjectFile(at("a.txt"), content, { check }),
      )
      .catch(() => replaceLine(chat, line, by));
  };
  await replaceLine("chat-b", "9", "nine");
  // From here until `checkAfterCommand`, chat-b has a command running, to which changes in the
  // file might be ascribed. The lines that the other chat writes meanwhile must not become
  // chat-b's.
  await changes.beginCommand("chat-b");
  // The three writes start from the same text and compete, so which of them has to try again isn't
  // fixed. Only the final text is.
  await Promise.all([
    replaceLine(chatId, "1", "one"),
    replaceLine("chat-b", "4", "four"),
    replaceLine(chatId, "7", "seven"),
  ]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\n2\n3\nfour\n5\n6\nseven\n8\nnine\n");
  // The reverts run in this order. The first takes back "one" and "seven" but leaves "four" and
  // "nine", and the second takes back those two.
  for (const [id, left] of [
    [chatId, "1\n2\n3\nfour\n5\n6\n7\n8\nnine\n"],
    ["chat-b", "1\n2\n3\n4\n5\n6\n7\n8\n9\n"],
  ]) {
    await fcs["fcs:list"](CALLER, { chatId: id });
    expect(await fcs["fcs:revertAll"](CALLER, { chatId: id, isUnseen: true })).toMatchObject([
      { reverted: true },
    ]);
    expect(await readFile(at("a.txt"), "utf8")).toBe(left);
    // In the first round, this ends chat-b's command right after the other chat's revert. If
    // chat-b were credited with that revert's lines, its own revert would bring back "one" and
    // "seven".
    await changes.checkAfterCommand("chat-b");
  }
});

it("knows a change of the chat that a killed host had just written", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  const killed = new Promise<void>((resolve) => {
    const content = "one\n2\nthree\n";
    void changes.writeForChat({ chatId, filePath: at("a.txt"), content }, async () => {
      await writeFile(at("a.txt"), content);
      resolve();
      // The write never finishes, so the first host can't record its success. The file already has
      // the new text, which the next host must recognise from what was stored beforehand.
      await new Promise(() => {});
    });
  });
  await killed;
  start();
  // Two lines differ from the text before the chat's first write: "one" from the finished write
  // and "three" from the interrupted one.
  expect(await list()).toMatchObject([{ baselineContent: "1\n2\n3\n", added: 2, removed: 2 }]);
});

it("takes nobody's work for that of a write which a killed host never made", async () => {
  await writeFile(at("a.txt"), "1\n");
  await new Promise<void>((begun) => {
    void changes.writeForChat({ chatId, filePath: at("a.txt"), content: "one\n" }, async () => {
      // Resolves before anything is written, so the host has announced "one\n" but the disk still
      // has "1\n".
      begun();
      await new Promise(() => {});
    });
  });
  start();
  expect(await list()).toEqual([]);
  // The leftover announcement must not lay claim to the next change of the file. "mine\n" isn't
  // the announced text, so it belongs to somebody else.
  await writeFile(at("a.txt"), "mine\n");
  expect(await list()).toEqual([]);
});

it.each([
  ["latin1", ""],
  ["utf16le", "\uFEFF"],
] as const)("keeps %s through decisions, others' changes, a revert and its undo", async (encoding, mark) => {
  const encode = (text: string) => Buffer.from(mark + text, encoding);
  // Drops the mark by its length, which is 0 for Latin-1 and 1 for UTF-16, so both cases compare
  // the same text.
  const text = async () => (await readFile(at("prices.csv"), encoding)).slice(mark.length);
  await writeFile(at("prices.csv"), encode("K\xe4se;5\nBrot;3\n\xd6l;7\nTee;2\n"));
  await chatWrites("prices.csv", encode("K\xe4se;6\nBrot;3\n\xd6l;8\nTee;2\n"));
  const [{ currentContent }] = await list();
  expect(currentContent).toBe("Käse;6\nBrot;3\nÖl;8\nTee;2\n");
  await fcs["fcs:writeReviewMerged"](CALLER, {
    chatId,
    filePath: at("prices.csv"),
    content: "Käse;5\nBrot;3\nÖl;8\nTee;2\n",
  });
  expect(await text()).toBe("K\xe4se;5\nBrot;3\n\xd6l;8\nTee;2\n");

  // Adds a line as the user would. The `list()` after it makes the new text known, so the revert
  // merges around the line and doesn't refuse.
  await writeFile(at("prices.csv"), encode("K\xe4se;5\nBrot;3\n\xd6l;8\nTee;2\nN\xfcsse;4\n"));
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("prices.csv") });
  // Only the open change goes back, from 8 to 7. The rejected one was already at 5, and the user's
  // last line stays.
  expect(await text()).toBe("K\xe4se;5\nBrot;3\n\xd6l;7\nTee;2\nN\xfcsse;4\n");
  const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
  expect(await text()).toBe("K\xe4se;5\nBrot;3\n\xd6l;8\nTee;2\nN\xfcsse;4\n");
});

it.each([
  ["replaced", "Kaese;5\nTee;2\n"],
  ["deleted", null],
])(
  "keeps a file's encoding when the user rejects that its only umlaut is %s, and undoes that",
  async (_, content) => {
    const filePath = at("prices.csv");
    // The umlaut is the only byte outside ASCII. Without it, nothing in the current file shows the
    // encoding, so the host has to take that from the text before the chat's write.
    const before = Buffer.from("K\xe4se;5\nTee;2\n", "latin1");
    await writeFile(filePath, before);
    await chatWrites("prices.csv", content);
    await list();
    await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath, decisions: { 0: false } });
    expect(await readFile(filePath)).toEqual(before);
    await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath, decisions: {} });
    // A missing file reads as null here, which matches the case where the chat had deleted it and
    // the undone rejection deletes it again.
    expect(await readFile(filePath, "utf8").catch(() => null)).toBe(content);
  },
);

it("counts no open lines in an accepted file, whatever its encoding", async () => {
  await writeFile(at("prices.csv"), Buffer.from("K\xe4se;5\n", "latin1"));
  await chatWrites("prices.csv", Buffer.from("K\xe4se;6\n", "latin1"));
  await list();
  await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at("prices.csv"), decisions: { 0: true } });
  // The accepted file is still listed, but none of its lines wait for a decision. Comparing the
  // two texts under different encodings would make the line with the umlaut look changed.
  expect(await list()).toMatchObject([{ added: 0, removed: 0 }]);
});

it("counts no mark as a change when a table becomes UTF-8, and keeps it after a decision", async () => {
  await writeFile(at("class.csv"), Buffer.from("M\xfcller;all\nOtto;x\nLukasz;all\n", "latin1"));
  await chatWrites("class.csv", "\uFEFFMüller;some\nOtto;x\nŁukasz;all\n");
  expect(await list()).toMatchObject([{ added: 2, removed: 2 }]);
  const decisions = { 0: false, 1: true };
  // The rejected line comes from a Latin-1 text and the accepted one has "Ł", which Latin-1 lacks.
  // The result must therefore be in UTF-8 with its mark, and the old "Müller;all" has to be
  // converted.
  await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at("class.csv"), decisions });
  expect(await readFile(at("class.csv"), "utf8")).toBe("\uFEFFMüller;all\nOtto;x\nŁukasz;all\n");
});

it("keeps the one mark of a table that has become UTF-8, also when it's reverted", async () => {
  await writeFile(at("prices.csv"), Buffer.from("K\xe4se;5\nTee;2\n", "latin1"));
  await chatWrites("prices.csv", Buffer.from("K\xe4se;5\nTee;3\n", "latin1"));
  // Here the user changes the encoding and adds a line that Latin-1 can't hold. The revert may
  // only turn "Tee;3" into "Tee;2", without going back to Latin-1 or doubling the mark.
  await writeFile(at("prices.csv"), "\uFEFFKäse;5\nTee;3\n\nŁosoś;9\n");
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("prices.csv") });
  expect(await readFile(at("prices.csv"), "utf8")).toBe("\uFEFFKäse;5\nTee;2\n\nŁosoś;9\n");
});

it("writes what the user decided, but no text that would damage the file", async () => {
  // No text in Windows-1252 contains the byte 0x81.
  const odd = Buffer.from([0x61, 0x81, 0xe9, 0x0a]);
  await writeFile(at("odd.txt"), odd);
  await chatWrites("odd.txt", Buffer.concat([odd, odd]));
  await chatWrites("made.txt", "x\n");
  const write = (name: string, content: string) =>
    fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at(name), content });
  const shown = (await list())[0]?.currentContent ?? "";
  // Writing back just the text that was shown must give the same bytes, including the odd one, as
  // the comparison after the refused write confirms.
  expect(await write("odd.txt", shown)).toMatchObject({ written: true });
  // U+FFFD is what decoders put in place of bytes they can't read. Writing it would replace real
  // bytes for good, so the host refuses and leaves the file alone.
  await expect(write("odd.txt", "a\ufffd\n")).rejects.toThrow("encoding");
  expect(await readFile(at("odd.txt"))).toEqual(Buffer.concat([odd, odd]));

  // An empty text for a file that the chat made means that the file goes, and the next write with
  // content makes it again.
  expect(await write("made.txt", "")).toMatchObject({ written: true, previousOnDiskContent: "x\n" });
  await expect(stat(at("made.txt"))).rejects.toThrow("ENOENT");
  await write("made.txt", "x\n");
  expect(await readFile(at("made.txt"), "utf8")).toBe("x\n");
  // Only files with a row in the chat's review can be written through a decision, so this way
  // can't be used to make or change others.
  await expect(write("other.txt", "x")).rejects.toThrow("isn't among the files");
});

it("keeps what was decided for every window, and refuses what another hasn't seen", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\nthree\n");
  await list();
  // `knownDecisions` is what the window believes to be decided so far. The host compares it with
  // what it has stored before it takes over `decisions`.
  const write = (content: string, decisions: AcceptedMap, knownDecisions: AcceptedMap) =>
    fcs["fcs:writeReviewMerged"](CALLER, {
      chatId,
      filePath: at("a.txt"),
      content,
      decisions,
      knownDecisions,
    });
  await write("1\n2\nthree\n", { 0: false }, {});
  // This window still believes that nothing is decided, though change 0 has been rejected.
  // Accepting its text would bring "one" back unnoticed.
  await expect(write("one\n2\nthree\n", { 1: true }, {})).rejects.toThrow("Another window");
  start();
  const [entry] = await list();
  // The decisions survive the restart. `currentContent` still has the chat's "one" although the
  // disk has "1", so a window can show the rejected change and offer to undo it.
  expect(entry).toMatchObject({ currentContent: "one\n2\nthree\n", decisions: { 0: false } });
  const files = [{ filePath: at("a.txt"), decisions: {}, knownDecisions: { 0: false }, completed: false }];
  expect(await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files })).toMatchObject([
    { written: true },
  ]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\n2\nthree\n");
  expect(await list()).toMatchObject([{ decisions: {}, added: 2 }]);
  await write("1\n2\nthree\n", { 0: false }, {});
  await chatWrites("a.txt", "1\n2\n3\n4\n");
  // The numbers in a decision map refer to the changes of one particular text. After the chat's
  // next write they would point at other changes, so the map starts empty.
  expect(await list()).toMatchObject([{ decisions: {}, currentContent: "1\n2\n3\n4\n" }]);
});

it.each([
  ["undone another change", "1\n2\nthree\n4\nfive\n", "1\n2\n3\n4\nfive\n"],
  ["deleted the line between two changes", "one\n2\nthree\nfive\n", "1\n2\n3\nfive\n"],
])("keeps an accepted change when the user has %s", async (_, users, left) => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n");
  await chatWrites("a.txt", "one\n2\nthree\n4\nfive\n");
  await list();
  await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at("a.txt"), decisions: { 2: true } });
  await writeFile(at("a.txt"), users);
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  expect(await readFile(at("a.txt"), "utf8")).toBe(left);
});

// Change 1 is rejected, the user adds a line, and the host restarts before the undo. The last
// value is the expected baseline: it contains the user's line in both cases, so that isn't offered
// as the chat's work, and "one" only where the user has accepted it.
it.each<[string, AcceptedMap, string]>([
  ["left open", { 1: false }, "1\n2\n3\nmine\n"],
  ["accepted", { 0: true, 1: false }, "one\n2\n3\nmine\n"],
])(
  "puts one reverted change back into what the user wrote since, with the other one %s",
  async (_, decisions, baselineContent) => {
    const filePath = at("a.txt");
    await writeFile(filePath, "1\n2\n3\n");
    await chatWrites("a.txt", "one\n2\nthree\n");
    await list();
    // With both changes decided, the file's review is complete. With one still open, it isn't.
    const completed = Object.keys(decisions).length > 1;
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [{ filePath, decisions, completed }] });
    await writeFile(filePath, "one\n2\n3\nmine\n");
    await list();
    start();
    // A single rejected change is listed among the reverts too, so it can be undone by its id like
    // the revert of a whole file.
    const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId })).map((revert) => revert.snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
    const currentContent = "one\n2\nthree\nmine\n";
    expect(await readFile(filePath, "utf8")).toBe(currentContent);
    expect(await list()).toMatchObject([{ baselineContent, currentContent }]);
    expect(await fcs["fcs:reverts"](CALLER, { chatId })).toEqual([]);
  },
);

it("writes no decision on a text that the chat or the user has changed since", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  // Rejects the next change after those already known: with none known it sends `{ 0: false }`,
  // and with `{ 0: false }` it sends `{ 0: false, 1: false }`. The version tells the host which
  // text the window was showing.
  const decide = async (entry: ReviewSnapshotEntry | undefined, content: string, known: AcceptedMap = {}) =>
    fcs["fcs:writeReviewMerged"](CALLER, {
      chatId,
      filePath: at("a.txt"),
      content,
      decisions: { ...known, [Object.keys(known).length]: false },
      knownDecisions: known,
      version: entry?.version,
    });
  const [first] = await list();
  await chatWrites("a.txt", "one\n2\nthree\n");
  await expect(decide(first, "1\n2\n3\n")).rejects.toThrow("changed meanwhile");
  const [second] = await list();
  await writeFile(at("a.txt"), "one\n2\nthree\nmine\n");
  // Another window requests the list. The host then knows the new text, but the window that decides on `second`
  // doesn't.
  const [third] = await list();
  await expect(decide(second, "1\n2\nthree\n")).rejects.toThrow("changed meanwhile");
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\n2\nthree\nmine\n");
  await decide(third, "1\n2\nthree\nmine\n");
  // The version of `third` still holds after the window's own first decision, so several decisions
  // can follow one list. Only a change by the chat or somebody else makes it outdated.
  await decide(third, "1\n2\n3\nmine\n", { 0: false });
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n3\nmine\n");
});

it.each([{ 0: true }, { 0: false }])(
  "writes no old text over what somebody has changed beside a running command, after the decision %j",
  async (decisions) => {
    const filePath = at("a.txt");
    await writeFile(filePath, "1\n2\n3\n");
    await chatWrites("a.txt", "one\n2\nthree\n");
    await list();
    await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath, decisions });
    // The command is still running when the file changes, as no `checkAfterCommand` follows.
    await changes.beginCommand(chatId);
    const text = `${await readFile(filePath, "utf8")}mine\n`;
    await writeFile(filePath, text);
    const [{ version }] = await list();
    const undone = { chatId, filePath, decisions: {}, knownDecisions: decisions, version };
    // The version is from a list made after the foreign line was added, so it alone wouldn't stop
    // this. Undoing the decision must still be refused, since the text it would write lacks
    // "mine".
    await expect(fcs["fcs:writeReviewMerged"](CALLER, undone)).rejects.toThrow("has changed meanwhile");
    expect(await readFile(filePath, "utf8")).toBe(text);
  },
);

it("starts a reviewed file anew with the chat's next write", async () => {
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  await list();
  const files = [
    { filePath: at("a.txt"), content: "2\n" },
    { filePath: at("b.txt"), content: "" },
  ];
  // Sending the text that is on disk accepts the file and completes its review. For a path outside
  // the review, the batch answers `written: false`, where the call for a single file would reject.
  expect(await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files })).toMatchObject([
    { written: true },
    { written: false },
  ]);
  // A failed write that changed nothing must not reopen the finished review or move its baseline.
  await expect(chatFails("a.txt")).rejects.toThrow("disk full");
  expect(await list()).toMatchObject([{ completed: true, baselineContent: "1\n" }]);
  await chatWrites("a.txt", "3\n");
  // The accepted text becomes the new baseline, so the chat's next write is compared with "2\n"
  // and not with the original "1\n".
  expect(await list()).toMatchObject([{ completed: false, baselineContent: "2\n" }]);
  await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("a.txt"), completed: true });
  expect(await fcs["fcs:clearCompleted"](CALLER, { chatId })).toEqual([at("a.txt")]);
  expect(await fcs["fcs:list"](CALLER, { chatId })).toEqual({ entries: [], knownPaths: [] });
});

it("forgets a write that failed, unless it has changed the file", async () => {
  await writeFile(at("a.txt"), "1\n");
  await expect(chatFails("a.txt")).rejects.toThrow("disk full");
  expect((await fcs["fcs:list"](CALLER, { chatId })).knownPaths).toEqual([]);
  const writeHalf = async () => {
    await writeFile(at("a.txt"), "half\n");
    // Listing while the write is still open must not wait for the write to end, as the write
    // itself waits for this list. It also must not make the half-written text count as somebody
    // else's.
    await list();
  };
  await expect(chatFails("a.txt", writeHalf)).rejects.toThrow("disk full");
  expect(await list()).toMatchObject([{ baselineContent: "1\n", currentContent: "half\n" }]);
});

it("knows after a restart what to take back, and after a command what it changed", async () => {
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  start();
  await writeFile(at("a.txt"), "by sed\n");
  // Ascribes the text that came about during the command to the chat. The revert then goes back to
  // the baseline stored before the restart and doesn't refuse because of an unknown change.
  await changes.checkAfterCommand(chatId);
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n");
});

it("undoes a revert also after a restart, but not over what was written since or without the kept text", async () => {
  for (const name of ["a.c", "b.c", "c.c"]) {
    await writeFile(at(name), "1\r\n");
    await chatWrites(name, "2\r\n");
  }
  await list();
  const reverted = await fcs["fcs:revertAll"](CALLER, { chatId });
  start();
  await writeFile(at("b.c"), "mine\n");
  const snapshotIds = reverted.flatMap(({ deletedRow }) => deletedRow?.snapshotId ?? []);
  // This copy has the text that the revert took away. Without it there is nothing to put back, so
  // the answer for c.c is a refusal and the file stays as reverted.
  await rm(join(folder, "data/file-changes", chatId, `${snapshotIds[2]}.reverted`));
  const answers = await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
  // The answers follow the order of the ids, and one refusal doesn't stop the others: a.c is
  // restored, b.c has newer text, and c.c has lost its copy.
  expect(answers).toMatchObject([{ restored: true }, { restored: false }, { restored: false }]);
  expect(await readFile(at("a.c"), "utf8")).toBe("2\r\n");
  expect(await readFile(at("b.c"), "utf8")).toBe("mine\n");
  expect(await readFile(at("c.c"), "utf8")).toBe("1\r\n");
  expect(await list()).toMatchObject([{ filePath: at("a.c"), baselineContent: "1\r\n" }]);
});

it("undoes only the last revert once the chat has written again, without the file that it wrote", async () => {
  for (const name of ["a.txt", "b.txt", "c.txt"]) await chatWrites(name, "1\n");
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  // Keeps the times of the two reverts apart, so that a.txt doesn't count as part of the later
  // one.
  await pause(2);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  const undoable = async () =>
    (await fcs["fcs:reverts"](CALLER, { chatId })).flatMap(({ filePath, isOvertaken }) =>
      isOvertaken ? [] : basename(filePath),
    );
  expect(await undoable()).toEqual(["a.txt", "b.txt", "c.txt"]);
  await chatWrites("b.txt", "2\n");
  // The new write overtakes the earlier revert with a.txt. Of the last revert, b.txt drops out
  // because the chat has written it, which leaves c.txt.
  expect(await undoable()).toEqual(["c.txt"]);
});

it.each([chatId, lastReplyOf(chatId)])(
  "undoes a revert beside what the user has written since: %s",
  async (id) => {
    await writeFile(at("a.c"), "1\n2\n3\n4\n5\n");
    await chatWrites("a.c", "one\n2\nthree\n4\n5\n");
    const [entry] = await list();
    const accepted = {
      filePath: at("a.c"),
      decisions: { 0: true },
      completed: false,
      version: entry.version,
    };
    // Only the case of the whole chat accepts "one". Its revert then leaves "one\n2\n3\n4\n5\n",
    // while the revert of the reply gives "1\n2\n3\n4\n5\n". `left` holds whichever it is.
    if (id === chatId) await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [accepted] });
    await fcs["fcs:list"](CALLER, { chatId: id });
    const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId: id });
    const snapshotIds = [deletedRow?.snapshotId ?? ""];
    const undo = () => fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
    const left = await readFile(at("a.c"), "utf8");
    expect(await changes.isAsReviewed(chatId, at("a.c"))).toBe(true);

    await writeFile(at("a.c"), left.replace("3", "drei"));
    expect(await changes.isAsReviewed(chatId, at("a.c"))).toBe(false);
    expect(await undo()).toMatchObject([{ restored: false }]);
    expect(await readFile(at("a.c"), "utf8")).toBe(left.replace("3", "drei"));
    expect(await fcs["fcs:reverts"](CALLER, { chatId: id })).toMatchObject([{ isOvertaken: false }]);

    await writeFile(at("a.c"), left.replace("5", "mine"));
    expect(await undo()).toMatchObject([{ restored: true }]);
    expect(await readFile(at("a.c"), "utf8")).toBe("one\n2\nthree\n4\nmine\n");
    expect(await list()).toMatchObject([{ baselineContent: left.replace("5", "mine") }]);
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.c"), "utf8")).toBe(left.replace("5", "mine"));
  },
);

// Documents aren't refused when the undo collides with the user's text, unlike the source file in
// the test above. In the letter, "nowhere" gives way to the chat's "there", while ", please" and
// ", Ann" stay. The other document begins with a null byte and is put back whole.
it.each([
  {
    name: "letter.md",
    before: "We meet here on Monday.\nBring cake.\n\nYours\n",
    after: "We meet there on Monday.\nBring cake.\n\nYours\n",
    corrected: "We meet nowhere on Monday.\nBring cake, please.\n\nYours, Ann\n",
    putBack: "We meet there on Monday.\nBring cake, please.\n\nYours, Ann\n",
  },
  { name: "letter.docx", before: "\0one", after: "\0two", corrected: "\0mine", putBack: "\0two" },
])(
  "undoes the revert of a document also where the user has changed the same since, and keeps theirs: $name",
  async ({ name, before, after, corrected, putBack }) => {
    const told: string[] = [];
    start((text) => told.push(text));
    await writeFile(at(name), before);
    await chatWrites(name, after);
    await list();
    const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId });
    await writeFile(at(name), corrected);
    const undo = { chatId, snapshotIds: [deletedRow?.snapshotId ?? ""] };
    expect(await fcs["fcs:undoReverts"](CALLER, undo)).toMatchObject([{ restored: true }]);
    expect(await readFile(at(name), "utf8")).toBe(putBack);
    // The user's text is saved in this folder before the undo replaces it, and the one message
    // that the user gets names the saved file.
    const [version] = await readdir(at("Earlier versions"));
    expect(await readFile(at(`Earlier versions/${version}`), "utf8")).toBe(corrected);
    expect(told).toEqual([expect.stringContaining(version)]);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // After the undo, the user's text is the baseline, so reverting again leads back to it and not
    // to the text before the chat's first write.
    expect(await readFile(at(name), "utf8")).toBe(corrected);
  },
);

it("takes nothing for the chat's that the user has deleted, or made where the chat's file was", async () => {
  for (const name of ["deletedByUser.txt", "deletedByChat.txt"]) await writeFile(at(name), "1\n");
  await chatWrites("reverted.txt", "x\n");
  // Reverts by way of the last reply and not of the whole chat, so the chat's own review must also
  // learn that this file is settled.
  await fcs["fcs:revertAll"](CALLER, { chatId: lastReplyOf(chatId) });
  await chatWrites("deletedByUser.txt", "2\n");
  await chatWrites("deletedByChat.txt", null);
  await rm(at("deletedByUser.txt"));
  await writeFile(at("deletedByChat.txt"), "mine\n");
  await writeFile(at("reverted.txt"), "mine\n");
  expect(await list()).toEqual([]);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toEqual([]);
  // The row of the file that the user deleted was only hidden. Once the chat's text is back on
  // disk, the change is listed again with its old baseline.
  await writeFile(at("deletedByUser.txt"), "2\n");
  expect(await list()).toMatchObject([{ baselineContent: "1\n", currentContent: "2\n" }]);
});

it.each(["accepts", "rejects"])(
  "leaves out of a reply's revert what the user %s, until that is undone",
  async (act) => {
    const reply = lastReplyOf(chatId);
    const filePath = at("a.txt");
    await writeFile(filePath, "1\n");
    await chatWrites("a.txt", "2\n");
    // A reply's list can still contain completed files, so they are filtered out to leave what a
    // revert would touch.
    const open = async () =>
      (await fcs["fcs:list"](CALLER, { chatId: reply })).entries.filter(({ completed }) => !completed);
    const [{ version }] = await list();
    const [content, decisions]: [string, AcceptedMap] =
      act === "accepts" ? ["2\n", {}] : ["1\n", { "0": false }];
    // `completed` is left out, so this decision closes the file's review. The undo below passes
    // false to open it again, and only then is the file part of the reply's revert.
    const files = [{ filePath, content, decisions, knownDecisions: {}, version }];
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
    expect(await open()).toEqual([]);
    expect(await fcs["fcs:revertAll"](CALLER, { chatId: reply })).toEqual([]);

    const undo = { filePath, decisions: {}, knownDecisions: decisions, version, completed: false };
    expect(await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [undo] })).toMatchObject([
      { written: true },
    ]);
    expect(await open()).toMatchObject([{ filePath }]);
    await fcs["fcs:revertAll"](CALLER, { chatId: reply });
    expect(await readFile(filePath, "utf8")).toBe("1\n");
  },
);

// Against the first text, the changes are 0 for "one", 1 for "four" and 2 for "seven". "one" is
// from the earlier reply, so the revert leaves it unless the user rejected it, as in the second
// case. In the last case "four" was accepted and stays, while "seven" goes.
it.each<[AcceptedMap, string]>([
  [{}, "one 2 3 4 5 6 7"],
  [{ 0: false }, "1 2 3 4 5 6 7"],
  [{ 1: false }, "one 2 3 4 5 6 7"],
  [{ 0: true, 2: false }, "one 2 3 4 5 6 7"],
  [{ 1: true }, "one 2 3 four 5 6 7"],
])(
  "reverts the rest of a reply after the user has decided on some changes in a file: %j",
  async (decisions, left) => {
    const inLines = (words: string) => words.replaceAll(" ", "\n");
    const reply = lastReplyOf(chatId);
    const filePath = at("a.txt");
    await writeFile(filePath, inLines("1 2 3 4 5 6 7"));
    await chatWrites("a.txt", inLines("one 2 3 4 5 6 7"));
    changes.beginReply(chatId);
    // `beginReply` isn't awaited, so the test waits until the reply's list is empty. A write that
    // came sooner could be counted with the earlier reply.
    await vi.waitFor(async () =>
      expect((await fcs["fcs:list"](CALLER, { chatId: reply })).entries).toEqual([]),
    );
    await chatWrites("a.txt", inLines("one 2 3 four 5 6 seven"));

    // The first decisions are undone.
    let knownDecisions = {};
    // The decisions go there and back before the final ones, so a step that wasn't undone
    // completely would show in the reverted text.
    for (const next of [{ 0: false, 1: true }, {}, decisions]) {
      const files = [{ filePath, decisions: next, knownDecisions, completed: false }];
      const answers = await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
      expect(answers).toMatchObject([{ written: true }]);
      const { entries } = await fcs["fcs:list"](CALLER, { chatId: reply });
      expect(entries).toMatchObject([{ completed: false }]);
      knownDecisions = next;
    }
    await fcs["fcs:revertAll"](CALLER, { chatId: reply });
    expect((await readFile(filePath, "utf8")).replaceAll("\n", " ")).toBe(left);
  },
);

it("never takes the user's lines for the chat's when the revert of a reply can't be undone", async () => {
  const reply = lastReplyOf(chatId);
  await writeFile(at("a.c"), "1\n2\n3\n");
  await chatWrites("a.c", "1\ntwo\n3\n");
  await fcs["fcs:list"](CALLER, { chatId: reply });
  const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId: reply });
  // The user changes the very line that the revert took back. The undo fails, and the failed try
  // must leave no row that would show "mine" as the chat's work.
  await writeFile(at("a.c"), "1\nmine\n3\n");
  const snapshotIds = [deletedRow?.snapshotId ?? ""];
  const answers = await fcs["fcs:undoReverts"](CALLER, { chatId: reply, snapshotIds });
  expect(answers).toMatchObject([{ restored: false }]);
  expect(await list()).toEqual([]);
});

/** Starts the host as if the review hadn't been used for a week. */
it("deletes the copies of what was accepted or reverted long ago, and no others, of chats that rest", async () => {
  // One file for each state: reverted long ago, reverted recently, accepted, and still open. The
  // rows are read back below in this order.
  const names = ["old.txt", "recent.txt", "accepted.txt", "open.txt"];
  for (const name of names) {
    await writeFile(at(name), "1\n");
    await chatWrites(name, "2\n");
  }
  await list();
  for (const name of names.slice(0, 2)) await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at(name) });
  await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("accepted.txt"), completed: true });
  const listPath = join(folder, "data/file-changes", chatId, "snapshots.json");
  const { rows } = JSON.parse(await readFile(listPath, "utf8"));
  const [old, recent, , open] = rows;
  // Moves the time of the first revert back by eight days, in milliseconds. The second keeps its
  // time, so the two differ only in age.
  old.reverted.at -= 8 * 24 * 60 * 60 * 1000;
  await writeFile(listPath, JSON.stringify({ rows }));
  const left = (await readdir(await startAWeekLater())).map((name) => name.split(".")[0]);
  // The stored copies are named after the id of their row. Only the recent revert, which can still
  // be undone, and the open change need theirs.
  expect(new Set(left)).toEqual(new Set(["snapshots", recent.snapshotId, open.snapshotId]));
  expect(await list()).toMatchObject([{ filePath: at("open.txt"), baselineContent: "1\n" }]);
});

it("can undo a revert that a killed host had just written", async () => {
  const listPath = join(folder, "data/file-changes", chatId, "snapshots.json");
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  await list();
  const saved: string[] = [];
  // Wraps `save` to keep a copy of the list after each time it's stored. The original is called
  // without its object, so it must not depend on `this`.
  await changes.review(chatId, async ({ snapshots }) => {
    const { save } = snapshots;
    snapshots.save = async () => {
      await save();
      saved.push(await readFile(listPath, "utf8"));
    };
  });
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  const [beforeWrite] = saved;
  // The first list stored during the revert dates from before the file was written. With the file
  // already reverted, putting it back imitates a host that was killed between the two steps.
  await writeFile(listPath, beforeWrite);
  start();
  expect(await list()).toEqual([]);
  const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
  expect(await readFile(at("a.txt"), "utf8")).toBe("2\n");
  expect(await fcs["fcs:reverts"](CALLER, { chatId })).toEqual([]);

  // If the host ends before the write, the user can still decide on the change.
  await writeFile(listPath, beforeWrite);
  start();
  // Here the same stored list meets a file that still has the chat's text. The host has to tell
  // the two cases apart by what is on disk.
  expect(await list()).toMatchObject([{ added: 1, removed: 1 }]);
});

it("reviews the work of a task's agents as one, also after a restart", async () => {
  await writeFile(at("a.txt"), "works\n");
  await changes.share("first", "first");
  await chatWrites("a.txt", "stub\n", "first");
  // The second argument names the same chat as before, so both agents work on one review. Its
  // baseline is the text before the first agent's write, not the "stub\n" that the second one
  // found.
  await changes.share("second", "first");
  await chatWrites("a.txt", "better\n", "second");
  start();
  const { entries } = await fcs["fcs:list"](CALLER, { chatId: "second" });
  expect(entries).toMatchObject([{ baselineContent: "works\n", currentContent: "better\n" }]);
  // Deleting one chat must not remove the baseline while another still shares the review.
  await fcs["fcs:delete-chat"](CALLER, { chatId: "first" });
  await fcs["fcs:revertAll"](CALLER, { chatId: "second" });
  expect(await readFile(at("a.txt"), "utf8")).toBe("works\n");
});

it("tells a watching window of others' changes, once, and also when they take them back", async () => {
  await mkdir(at("src"));
  await writeFile(at("src/a.txt"), "1\n");
  await chatWrites("src/a.txt", "2\n");
  await fcs["fcs:start-watch"](CALLER, { chatId });
  // One event is for the chat's review, and one for that of its last reply.
  await vi.waitFor(() => expect(events.filter((name) => name === "fcs:updated")).toHaveLength(2), 10_000);
  events.length = 0;
  await writeFile(at("src/a.txt"), "3\n");
  await vi.waitFor(() => expect(events).toContain("fcs:updated"), 10_000);
  // The whole list of events is compared, so a second report of the same change would fail the
  // test.
  expect(events).toEqual(["fcs:captured externalChange", "fcs:updated"]);
  await writeFile(at("src/a.txt"), "2\n");
  // The text is the chat's again, so there is no foreign change to capture, but the window must
  // still learn that its view is outdated.
  await vi.waitFor(() => expect(events.slice(2)).toEqual(["fcs:updated"]), 10_000);
  // Ends the watch, so it sends no events into the tests that follow.
  await fcs["fcs:stop-watch"](CALLER, { chatId });
});
