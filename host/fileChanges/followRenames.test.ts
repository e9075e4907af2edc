/*
 * Checks on real files that a chat's review keeps up when the user, a command of the chat or
 * another program renames files and folders. The usual path is to let the chat write or move
 * something, compare `list()` with the expected entries, revert, compare the disk, undo and
 * compare again. Where a test loops over the last reply and the whole chat, the undo that ends a
 * round must bring back the very state from which the next round starts. Commands are either
 * imitated step by step with `commandMoves` or run as shell text with `runForChat`. Tests that
 * pass a callback to `start` also check which messages the user gets.
 */
import { copyFile, mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname, relative } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { describeReview, hostText, lastReplyOf } from "../../contract";
import { runForChat } from "../../tests/support/chatCommands";
import { needsProgram } from "../../tests/support/programs";
import { shellIn } from "../../tests/support/repository";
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
} from "../../tests/support/reviewedFiles";
import { writeProjectFile } from "../disk/writeFile";
import { rename } from "../storage/rename";
import type { CommandWrite } from "./chatWrite";

it.each([
  { what: "a file", from: "src/old.txt", to: "src/new.txt" },
  { what: "a folder", from: "src", to: "lib" },
  { what: "a file that the chat made", from: "made/old.txt", to: "made/new.txt" },
  { what: "a folder that the chat made", from: "made", to: "lib" },
  { what: "a file of a chat that rests", from: "src/old.txt", to: "src/new.txt", isAtRest: true },
])(
  "reverts changes, and undoes that, also after the user has renamed $what",
  async ({ from, to, isAtRest }) => {
    // The folder cases name only the folder, so the file in it is added here: `src` gives
    // `src/old.txt`, and replacing `src` with `lib` gives `lib/old.txt`. For a file, `from` is the
    // whole path, and the replacement yields `to` itself.
    const oldPath = from.includes("/") ? from : `${from}/old.txt`;
    const newPath = oldPath.replace(from, to);
    const isMade = from.startsWith("made");
    await mkdir(at("src"));
    await writeFile(at("src/old.txt"), "1\n");
    await changes.writeForChat({ chatId, filePath: at(oldPath), content: "2\n" }, () =>
      writeProjectFile(at(oldPath), "2\n"),
    );
    // For a chat at rest, nothing asks for its list between this start and `followRename`. The
    // rename must therefore reach a review that nobody has looked at since the start.
    if (isAtRest) start();
    await rename(at(from), at(to));
    // A window that watches the files may ask before the review is told the new path.
    if (!isAtRest) expect(await list()).toMatchObject([{ filePath: at(newPath) }]);
    await changes.followRename(at(from), at(to));
    expect(await list()).toMatchObject([{ filePath: at(newPath), currentContent: "2\n" }]);

    for (const id of [lastReplyOf(chatId), chatId]) {
      const [reverted] = await fcs["fcs:revertAll"](CALLER, { chatId: id });
      expect(reverted).toMatchObject({ reverted: true, filePath: at(newPath) });
      // A file that the chat made has no earlier text to go back to. Its revert removes the file
      // and also the folder that came with it, so even `stat` of the folder fails.
      if (isMade) await expect(stat(dirname(at(newPath)))).rejects.toThrow("ENOENT");
      else expect(await readFile(at(newPath), "utf8")).toBe("1\n");
      // The undo is addressed by the snapshot of the row that the revert took out of the review,
      // not by a path. `String` only satisfies the type, since `deletedRow` is optional.
      const snapshotIds = [String(reverted.deletedRow?.snapshotId)];
      await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
      expect(await readFile(at(newPath), "utf8")).toBe("2\n");
    }
  },
);

/**
 * Lists the paths of all text files below `folder`, with forward slashes on every platform. The
 * review's own data lies in the same folder, but its copies have other endings and drop out. The
 * sort goes by character code, so names with a dot or a capital come before lower-case ones.
 */
const textFiles = async () =>
  (await readdir(folder, { recursive: true }))
    .map((name) => name.replaceAll("\\", "/"))
    .filter((name) => name.endsWith(".txt"))
    .sort();
/**
 * Imitates a command that renames one file or folder. The rename has to happen between
 * `beginCommand` and `noteCommandWrites`, as it would in a real command. It is handed over as
 * already known, and with the default empty `writes` there are no made files among which
 * `findRenames` could look for more.
 */
const commandMoves = async (from: string, to: string, writes: CommandWrite[] = []) => {
  await changes.beginCommand(chatId);
  await rename(at(from), at(to));
  await changes.noteCommandWrites(chatId, writes, [{ from: at(from), to: at(to) }]);
  await changes.checkAfterCommand(chatId);
};

it("gives files and folders that a command has renamed their old names, whether the chat has changed them or not", async () => {
  const old = ["a.txt", "b.txt", "lib/c.txt", "lib/inner/d.txt"];
  const present = ["new-a.txt", "new-b.txt", "new/c.txt", "new/inner/d.txt"];
  await mkdir(at("lib/inner"), { recursive: true });
  for (const name of old) await writeFile(at(name), "1\n");
  await commandMoves("a.txt", "new-a.txt");
  // Nothing has asked for the list yet, so this event shows that the windows hear of a mere rename
  // without asking.
  await vi.waitFor(() => expect(events).toContain("fcs:updated"));
  await commandMoves("b.txt", "new-b.txt");
  await commandMoves("lib", "new");
  // The entry of something that was only renamed: it names both paths and counts no changed lines.
  // A renamed folder gets one such entry, not one for each file in it.
  const move = (from: string, to: string) => ({
    moved: { from: at(from), to: at(to) },
    added: 0,
    removed: 0,
  });
  const moves = [move("a.txt", "new-a.txt"), move("b.txt", "new-b.txt"), move("lib", "new")];
  expect(await list()).toMatchObject(moves);
  // While the renamed file is outside the folder, its entry is hidden but not forgotten: once the
  // file is back, the same three entries are listed in the same order.
  await rename(at("new-a.txt"), `${folder}-elsewhere`);
  expect(await list()).toMatchObject(moves.slice(1));
  await rename(`${folder}-elsewhere`, at("new-a.txt"));
  expect(await list()).toMatchObject(moves);
  expect(await fcs["fcs:stats"](CALLER, { chatId: lastReplyOf(chatId) })).toMatchObject({
    pendingVisible: 3,
  });
  // `new-b.txt` is left out on purpose, so that the reverts below meet a file that was only
  // renamed next to files that were renamed and then changed.
  const changed = ["new-a.txt", "new/c.txt", "new/inner/d.txt"];
  for (const name of changed) await chatWrites(name, "2\n");
  for (const id of [lastReplyOf(chatId), chatId]) {
    await fcs["fcs:revertAll"](CALLER, { chatId: id });
    expect(await textFiles()).toEqual(old);
    for (const name of old) expect(await readFile(at(name), "utf8")).toBe("1\n");
    const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId: id })).map((one) => one.snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
    expect(await textFiles()).toEqual(present);
    // Now that both files in the folder have changes, they are listed themselves. The first
    // carries a rename of its own path, the deeper one carries none, and the separate entry for
    // the folder is gone.
    expect((await list()).map(({ moved }) => moved?.to)).toEqual([
      ...["new-a.txt", "new-b.txt", "new/c.txt"].map(at),
      undefined,
    ]);
  }

  // `new/inner/d.txt` still has a change of the chat, so the folder must keep its new name after
  // this revert. Its rename then shows up again as an entry of its own, at the end of the list.
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("new/c.txt") });
  expect(await textFiles()).toEqual(present);
  expect((await list()).at(-1)).toMatchObject(move("lib", "new"));
  // Accepting the file and clearing what is completed takes its rename out of the review. The last
  // `revertAll` therefore leaves `new-a.txt` alone, while `b.txt` and the folder get their old
  // names back.
  await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("new-a.txt"), completed: true });
  await fcs["fcs:clearCompleted"](CALLER, { chatId });
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["b.txt", "lib/c.txt", "lib/inner/d.txt", "new-a.txt"]);
});

// `now` is the text expected in `a.jpg` after the revert, and `undone` the text in `Summer/a.jpg`
// after the undo. Where a command deletes the photo, `undone` is absent, since the undo must
// delete it again. The user's own text has to survive both steps.
it.each([
  { next: "a command changes", now: "photo", undone: "photo, smaller" },
  { next: "a tool changes", now: "photo", undone: "new" },
  { next: "a command deletes", now: "photo" },
  { next: "the user changes", now: "mine", undone: "mine" },
  { next: "the user changes after the revert", now: "mine", undone: "mine" },
])(
  "makes no copy of a photo that a command only moves, and reverts it also if $next it",
  async ({ next, now, undone }) => {
    // The zero byte keeps the content from passing as plain text, as with a real photo.
    const photo = (text: string) => `\0${text}`;
    const read = (name: string) => readFile(at(name), "utf8").catch(() => undefined);
    // Names the copies of file contents that the review has stored, by their three endings. A
    // photo that was only moved should leave this list empty.
    const copies = async () => {
      const names = await readdir(at("data/file-changes"), { recursive: true });
      return names.filter((name) => /\.(baseline|written|reverted)$/.test(name));
    };
    await writeFile(at("a.jpg"), photo("photo"));
    const { mtimeMs } = await stat(at("a.jpg"));
    await runForChat(changes, folder, chatId, "mkdir Summer; mv a.jpg Summer");
    expect(await list()).toMatchObject([{ moved: { from: at("a.jpg"), to: at("Summer/a.jpg") } }]);
    if (next === "a command changes")
      await runForChat(changes, folder, chatId, "printf ', smaller' >> Summer/a.jpg");
    if (next === "a command deletes") await runForChat(changes, folder, chatId, "rm Summer/a.jpg");
    if (next === "a tool changes") await chatWrites("Summer/a.jpg", photo("new"));
    if (next === "the user changes") await writeFile(at("Summer/a.jpg"), photo("mine"));
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    if (next === "the user changes after the revert") {
      // The unchanged modification time shows that the revert has renamed the very same file back
      // and hasn't written it anew from a copy.
      expect([await copies(), (await stat(at("a.jpg"))).mtimeMs]).toEqual([[], mtimeMs]);
      await writeFile(at("a.jpg"), photo("mine"));
    }
    expect([await read("a.jpg"), await read("Summer/a.jpg")]).toEqual([photo(now), undefined]);
    const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId })).map((one) => one.snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
    expect([await read("a.jpg"), await read("Summer/a.jpg")]).toEqual([undefined, undone && photo(undone)]);
  },
);

it("moves no document away from the user when a later reply is reverted", async () => {
  const told: string[] = [];
  start((text) => told.push(text));
  const old = [".vantre/artifacts/a.txt", "Drafts/b.txt", "Letters/c.txt", "d.txt"];
  for (const name of old) {
    await mkdir(dirname(at(name)), { recursive: true });
    await writeFile(at(name), "1\n");
  }
  await mkdir(at("Parents"));
  // These writes describe the same move as a deletion of the old path and the making of the new
  // one: `before` holds the former bytes, and `null` means that there was no file.
  await commandMoves(".vantre/artifacts/a.txt", "Parents/a.txt", [
    { filePath: at(".vantre/artifacts/a.txt"), before: Buffer.from("1\n") },
    { filePath: at("Parents/a.txt"), before: null },
  ]);
  await commandMoves("Drafts", "Parents/Drafts");
  await commandMoves("Letters", "Parents/Letters");
  changes.beginReply(chatId);
  // This file of the user's is what keeps `Parents/Letters` in place. Giving the folder its old
  // name would carry `mine.txt` off with it. `Parents/Drafts` holds nothing of the user's and does
  // go back.
  await writeFile(at("Parents/Letters/mine.txt"), "mine\n");
  await chatWrites("d.txt", "2\n");
  // The file from `.vantre/artifacts` isn't listed as moved, and accordingly the revert below
  // leaves it in `Parents`.
  expect((await list()).map(({ moved }) => moved?.to)).toEqual([
    at("Parents/Drafts"),
    at("Parents/Letters"),
    undefined,
  ]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual([
    "Drafts/b.txt",
    "Parents/Letters/c.txt",
    "Parents/Letters/mine.txt",
    "Parents/a.txt",
    "d.txt",
  ]);
  expect(told).toEqual([hostText("folderStays", { folder: at("Parents/Letters"), name: "mine.txt" })]);
});

// `sign` collects what follows the name: the lock file that an office program puts beside an open
// document, or nothing. Without a lock file, the expected list of messages is empty. The revert
// goes ahead in each case.
it.each([["letter.docx", "~$letter.docx"], ["rates.csv", ".~lock.rates.csv#"], ["letter.docx"]])(
  "tells whether a document that it takes back is open in another program: %s, %s",
  async (name, ...sign) => {
    const told: string[] = [];
    start((text) => told.push(text));
    await writeFile(at(name), "mine");
    await chatWrites(name, "the chat's");
    for (const file of sign) await writeFile(at(file), "");
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at(name), "utf8")).toBe("mine");
    expect(told).toEqual(sign.map(() => hostText("openInOtherProgram", { name })));
  },
);

it.each([["between two looks"], ["while Vantre wasn't running"], ["while a command of the chat ran"]])(
  "goes on with the review of files that another program has moved %s",
  async (time) => {
    await writeFile(at("old.txt"), "1\n2\n");
    await chatWrites("old.txt", "1\ntwo\n");
    for (const name of ["made.txt", "accepted.txt"]) await chatWrites(name, `${name}\n`);
    // In the command case `accepted.txt` stays undecided, so both a decided and an undecided file
    // are followed across these cases.
    const isDuringCommand = time.includes("command");
    if (!isDuringCommand)
      await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("accepted.txt"), completed: true });
    // An office program saves by putting a new file in the old one's place.
    await writeFile(at("made.new"), "made.txt\nmine\n");
    await rename(at("made.new"), at("made.txt"));
    const before = await list();
    const names = before.map(({ filePath }) => basename(filePath));
    expect(names).toEqual(["old.txt", "made.txt", "accepted.txt"]);
    await mkdir(at("unit/8B"), { recursive: true });
    if (isDuringCommand) await changes.beginCommand(chatId);
    for (const name of names) await rename(at(name), at(`unit/8B/${name}`));
    // Starting only after the files have moved stands for the time in which nothing could watch
    // them.
    if (time.includes("Vantre")) start();
    if (isDuringCommand) {
      // A window that watches the files asks at once.
      await list();
      // The command reports no writes and no renames, so the review has to find the new places
      // without its help.
      await changes.noteCommandWrites(chatId, []);
      await changes.checkAfterCommand(chatId);
    }
    // Only the path may differ. Comparing whole entries with `toEqual` also catches a lost
    // decision, a changed count or another order.
    const moved = before.map((entry, index) => ({ ...entry, filePath: at(`unit/8B/${names[index]}`) }));
    expect(await list()).toEqual(moved);
    await vi.waitFor(() =>
      expect(names.map((name) => changes.presentPath(at(name)))).toEqual(
        moved.map(({ filePath }) => filePath),
      ),
    );
    await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("unit/8B/old.txt") });
    expect(await readFile(at("unit/8B/old.txt"), "utf8")).toBe("1\n2\n");
  },
);

it("tells when a moved file can't get its old name back, since the chat has made another file with it", async () => {
  const told: string[] = [];
  start((text) => told.push(text));
  await writeFile(at("a.txt"), "old\n");
  await runForChat(changes, folder, chatId, "mv a.txt b.txt; echo new > a.txt");
  expect(await list()).toMatchObject([
    { filePath: at("a.txt"), baselineExisted: false, currentContent: "new\n" },
    { moved: { from: at("a.txt"), to: at("b.txt") }, currentContent: "old\n" },
  ]);
  await chatWrites("b.txt", "changed\n");
  const seen = await list();
  for (const id of [chatId, lastReplyOf(chatId)]) {
    await fcs["fcs:revertFile"](CALLER, { chatId: id, filePath: at("b.txt") });
    // `splice(0)` empties the list, so each round sees only its own message.
    expect(told.splice(0)).toEqual([hostText("nameTaken", { path: at("b.txt"), former: at("a.txt") })]);
    // A refused revert must leave no trace: the entries stay the same, there is nothing to undo,
    // and the chat gets no news.
    expect(await list()).toEqual(seen);
    expect(await fcs["fcs:reverts"](CALLER, { chatId: id })).toEqual([]);
    expect(await changes.takeNews(chatId)).toEqual([]);
    expect(await fcs["fcs:stats"](CALLER, { chatId: lastReplyOf(chatId) })).toMatchObject({
      pendingVisible: 2,
    });
  }
  // Reverting everything succeeds where the single file failed, because taking back the chat's new
  // `a.txt` frees the name for `b.txt`.
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["a.txt"]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("old\n");
});

const BOTH = "mkdir lib; echo 1 > lib/a.txt; echo 2 > lib/b.txt";
// `before` is run outside the chat and gives the state to restore. Each string in `commands` is a
// command of its own, so a rename and the loss of the file it replaces can fall into one command
// or into two.
it.each([
  { before: "echo 1 > a.txt", commands: ["mv a.txt b.txt; echo see b.txt > a.txt"] },
  { before: BOTH, commands: ["mv lib new; mkdir lib; echo see new > lib/a.txt; echo 3 > lib/c.txt"] },
  { before: BOTH, commands: ["mv lib new; mv new/a.txt new/c.txt; echo 3 > new/a.txt"] },
  { before: BOTH, commands: ["mv lib/b.txt c.txt", "mv lib/a.txt lib/b.txt"] },
  { before: BOTH, commands: ["mkdir -p new/inner; mv lib/a.txt new/inner; echo 3 > new/c.txt"] },
  { before: BOTH, commands: ["rm lib/b.txt", "mv lib/a.txt lib/b.txt"] },
  {
    before: `${BOTH}; mkdir src; echo 3 > src/a.txt; echo 4 > src/c.txt`,
    commands: ["rm -r lib", "mv src lib"],
  },
  { before: BOTH, commands: ["echo 3 > c.txt", "rm lib/b.txt", "mv c.txt lib/b.txt"] },
  { before: BOTH, commands: ["echo stub > b.txt", "rm b.txt; mv lib/b.txt ."] },
  { before: BOTH, commands: ["mkdir src; echo stub > src/a.txt", "rm -r src", "mv lib src"] },
  // Only the file itself tells that this renames it and doesn't make another.
  { before: "printf '\\0\\1' > a.docx", commands: ["to=b.docx; mv a.docx $to; echo more >> $to"] },
])("reverts all of $commands, and puts it back exactly", async ({ before, commands }) => {
  const project = at("project");
  await mkdir(project);
  const run = shellIn(project);
  // `-print` stands before `-type f`, so folders are printed too, and an empty folder left behind
  // makes the comparison fail. Sorting makes the result independent of the order in which `find`
  // visits the files.
  const readAll = () => run("find . -path ./.vantre -prune -o -print -type f -exec cat {} + | sort");
  run(before);
  const old = readAll();
  // A file that is as young as the command could be its own.
  await pause(50);
  for (const command of commands) await runForChat(changes, project, chatId, command);
  const present = readAll();
  const seen = await list();
  for (const id of [lastReplyOf(chatId), chatId]) {
    await fcs["fcs:revertAll"](CALLER, { chatId: id });
    expect([readAll(), await list()]).toEqual([old, []]);
    // If the file is open, its old name is noticed as well.
    for (const { moved } of seen) if (moved) await changes.followOthersRename(moved.to, moved.from);
    const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId: id })).map((one) => one.snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
    expect([readAll(), await list()]).toEqual([present, seen]);
    expect(await changes.takeNews(chatId)).toEqual([]);
  }
});

it.each([
  { commands: ["rm lib/a.txt; mv a.txt lib"] },
  { commands: ["rm lib/a.txt", "mv a.txt lib"] },
  { commands: ["for name in a; do mv -f $name.txt lib/$name.txt; done; sed -i s/4/four/ lib/a.txt"] },
])(
  "takes the user's words back with a file that has replaced one of the chat's, after $commands",
  async ({ commands }) => {
    await writeFile(at("a.txt"), "1\n2\n3\n4\n");
    await mkdir(at("lib"));
    await chatWrites("lib/a.txt", "stub\n");
    // A file that is as young as the command could be its own.
    await pause(50);
    // The stub belongs to the earlier reply and the move to the later one. That is why reverting
    // only the last reply brings `lib/a.txt` back, while reverting the chat removes it.
    changes.beginReply(chatId);
    for (const command of commands) await runForChat(changes, folder, chatId, command);
    const readNews = async () =>
      describeReview(await changes.takeNews(chatId), (path) => relative(folder, path));
    // After the `sed` command this is `mine`, `1`, `2`, `3`, `four`. The revert must turn `four`
    // back into `4` but keep the user's first line.
    const present = `mine\n${await readFile(at("lib/a.txt"), "utf8")}`;
    await writeFile(at("lib/a.txt"), present);
    for (const id of [lastReplyOf(chatId), chatId]) {
      await fcs["fcs:list"](CALLER, { chatId: id });
      await fcs["fcs:revertAll"](CALLER, { chatId: id });
      expect(await readFile(at("a.txt"), "utf8")).toBe("mine\n1\n2\n3\n4\n");
      expect(await textFiles()).toEqual(id === chatId ? ["a.txt"] : ["a.txt", "lib/a.txt"]);
      expect(await readNews()).toContain("names: `lib/a.txt` is called `a.txt` now.\n");
      const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId: id })).map((one) => one.snapshotId);
      await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
      expect(await textFiles()).toEqual(["lib/a.txt"]);
      expect(await readFile(at("lib/a.txt"), "utf8")).toBe(present);
      expect(await readNews()).toContain("names: `a.txt` is called `lib/a.txt` now.\n");
    }
  },
);

it("gives a folder its old name also if a command has then renamed one of its files", async () => {
  await mkdir(at("lib"));
  for (const name of ["lib/a.txt", "lib/b.txt"]) await writeFile(at(name), "1\n");
  for (const name of ["lib/a.txt", "lib/b.txt"]) await chatWrites(name, "2\n");
  const [{ changedAt }] = await list();
  await commandMoves("lib", "new");
  expect((await list())[0].changedAt).toBeGreaterThan(changedAt);
  // The file now has two renames on top of each other, its own and its folder's. A revert has to
  // undo both, so that `new/c.txt` ends as `lib/a.txt`.
  await commandMoves("new/a.txt", "new/c.txt");
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["lib/a.txt", "lib/b.txt"]);
  const snapshotIds = answers.map(({ deletedRow }) => String(deletedRow?.snapshotId));
  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
  expect(await textFiles()).toEqual(["new/b.txt", "new/c.txt"]);
  // A revert and its undo cancel each other out, so the chat has nothing to be told.
  expect(await changes.takeNews(chatId)).toEqual([]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(describeReview(await changes.takeNews(chatId), basename)).toContain(
    "`new` is called `lib` now, `c.txt` is called `a.txt` now.",
  );
});

it("undoes a revert and a decision also after the project's folder was renamed", async () => {
  await mkdir(at("former"));
  for (const name of ["former/a.txt", "former/b.txt"]) {
    await writeFile(at(name), "1\n");
    await chatWrites(name, "2\n");
  }
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("former/a.txt") });
  // `b.txt` gets a decision against its change 0 instead of a revert, so that both ways of taking
  // something back are tested across the rename.
  const decided = { filePath: at("former/b.txt"), decisions: { 0: false } };
  await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [decided] });
  // The snapshot is read before the folder is renamed and used afterwards, so the id must stay
  // valid while the paths change.
  const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
  await rename(at("former"), at("present"));
  await changes.replacePaths([chatId], (text) => text.replaceAll("former", "present"));

  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
  // Empty `decisions` withdraw the earlier one, and `knownDecisions` says which state the caller
  // started from.
  const undone = { filePath: at("present/b.txt"), decisions: {}, knownDecisions: { 0: false } };
  await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [undone] });
  for (const name of ["a.txt", "b.txt"]) expect(await readFile(at(`present/${name}`), "utf8")).toBe("2\n");
});

it("follows a file that the user moves just after its chat has moved to another project", async () => {
  await mkdir(at("former"));
  await chatWrites("former/a.txt", "1\n");
  await list();
  await mkdir(at("present"));
  await copyFile(at("former/a.txt"), at("present/a.txt"));
  await changes.replacePaths([chatId], (text) => text.replaceAll("former", "present"));
  await rm(at("former"), { recursive: true });
  // No `list()` comes between `replacePaths` and this move, so the review hasn't yet looked at the
  // file in its new project.
  await rename(at("present/a.txt"), at("a.txt"));
  expect(await changes.placeOfNamed(at("present/a.txt"), chatId)).toBe(at("a.txt"));
});

describe.each([
  { project: "without Git", setUp: "" },
  {
    project: "in a repository",
    setUp: "echo data > .gitignore; git init -q; git add *.md; git commit -qm One",
  },
])("follows files that get one another's names, $project:", ({ setUp }) => {
  if (setUp) needsProgram("git");
  // Ten lines, of which the `sed` command below changes only the heading. Nine stay equal, so the
  // file can still be recognised by its text.
  const textOf = (what: string) => `# ${what}\n${`${what} and more\n`.repeat(9)}`;
  const mine = (text: string) => `${text}mine\n`;
  const readAll = async () => {
    const names = (await readdir(folder)).filter((name) => name.endsWith(".md")).sort();
    return Object.fromEntries(
      await Promise.all(names.map(async (name) => [name, await readFile(at(name), "utf8")])),
    );
  };
  const [lines, talks] = ["lines", "interviews"].map(textOf);
  // The names are passed on in a chain or swapped. In the loop, 7 comes before 6, so `7.md` is
  // already `8.md` when `6.md` takes its name. In the swap, `x` is only a stop on the way and
  // mustn't appear in the review.
  it.each([
    {
      command: "mv 7.md 8.md && mv 6.md 7.md && printf '# Costs\n\n' > 6.md",
      now: { "6.md": "# Costs\n\n", "7.md": lines, "8.md": talks },
    },
    {
      command: "for i in 7 6; do mv $i.md $((i+1)).md; done; echo '# Costs' > 6.md",
      now: { "6.md": "# Costs\n", "7.md": lines, "8.md": talks },
    },
    {
      command: "mv 7.md 8.md; mv 6.md 7.md; sed -i 's/^# /## /' 7.md 8.md; echo '# Costs' > 6.md",
      now: { "6.md": "# Costs\n", "7.md": `#${lines}`, "8.md": `#${talks}` },
    },
    { command: "mv 6.md x && mv 7.md 6.md && mv x 7.md", now: { "6.md": talks, "7.md": lines } },
  ])("puts each file back, with the user's words, after $command", async ({ command, now }) => {
    const before = { "6.md": lines, "7.md": talks };
    for (const [name, text] of Object.entries(before)) await writeFile(at(name), text);
    if (setUp) shellIn(folder)(setUp);
    // A file that is as young as the command could be its own.
    await pause(50);
    await runForChat(changes, folder, chatId, command);
    expect(await readAll()).toEqual(now);
    const isSwap = !("8.md" in now);
    const moves = Object.fromEntries(
      (await list()).flatMap(({ moved }) => (moved ? [[basename(moved.from), basename(moved.to)]] : [])),
    );
    expect(moves).toEqual({ "6.md": "7.md", "7.md": isSwap ? "6.md" : "8.md" });
    const undo = async () => {
      const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId })).map(({ snapshotId }) => snapshotId);
      const answers = await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
      expect(answers.map(({ restored }) => restored)).not.toContain(false);
    };
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readAll()).toEqual(before);
    const news = describeReview(await changes.takeNews(chatId), basename);
    for (const [from, to] of Object.entries(moves))
      expect(news).toContain(`\`${to}\` is called \`${from}\` now`);
    // Exactly two renames are told, so neither the passing name `x` nor a chat-made `6.md` is
    // reported as one.
    expect(news.match(/is called/g)).toHaveLength(2);
    await undo();
    expect(await readAll()).toEqual(now);

    // Puts the trash inside the test's folder, where its content can be read below.
    vi.stubEnv("XDG_DATA_HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    for (const name of ["6.md", "7.md"]) await writeFile(at(name), mine(await readFile(at(name), "utf8")));
    const written = await readAll();
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // The user's line follows the file, not the name. In a chain, the line added to `7.md` ends up
    // in `6.md`, and `7.md` gets the text of `8.md`, to which nothing was added. In a swap, both
    // files carry one.
    expect(await readAll()).toEqual({ "6.md": mine(lines), "7.md": isSwap ? mine(talks) : talks });
    // In a chain, `6.md` is a file that the chat made and the user then extended. It has to make
    // way for the old file, so it goes to the trash with the user's line in it.
    if (!isSwap) expect(await readFile(at("home/Trash/files/6.md"), "utf8")).toBe(written["6.md"]);
    await undo();
    expect(await readAll()).toEqual(written);
  });
});
