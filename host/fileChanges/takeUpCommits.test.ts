/*
 * Plays a chat and a user who change the same files in a real Git repository, and checks what
 * stays under review and what a revert leaves on disk. Most scenarios commit a starting text, let
 * the chat write through `chatWrites` or `runForChat`, and then write or commit directly as the
 * user. They share `folder`, `changes` and `events` from the support module, so the order of steps
 * matters: a write counts as the chat's or the user's by the way it's made. `list()` reads the
 * review between steps, and `fcs["fcs:revertAll"]` then shows which lines still belonged to the
 * chat.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { lastReplyOf } from "../../contract";
import { runForChat } from "../../tests/support/chatCommands";
import { needsProgram } from "../../tests/support/programs";
import { GIT_ENV, shellIn } from "../../tests/support/repository";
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
  startAWeekLater,
} from "../../tests/support/reviewedFiles";
import { commitOwnFiles } from "../sourceControl/commitOwnFiles";
import { findLog } from "./repositories";

describe("in a repository", () => {
  needsProgram("git");
  // Commits through `commitOwnFiles`, with just the named file reported as written.
  // `takeUpCommits` has to tell such a commit from one made with `run("git commit …")`, because
  // only the latter accepts the chat's changes.
  const commitAutomatically = (name: string) =>
    commitOwnFiles(
      folder,
      async () => ({ written: [at(name)] }),
      async () => undefined,
    );

  // The third column is the file after the revert. With "one of two changes", the commit holds
  // "one" but still has "5". So "one" joins the baseline, "five" goes back to "5", and the user's
  // "mine" stays in each case.
  it.each([
    ["all of it", (text: string) => text, "one\n2\n3\n4\nfive\nmine\n"],
    ["one of two changes", (text: string) => text.replace("five", "5"), "one\n2\n3\n4\n5\nmine\n"],
    ["only the user's own line", () => "1\n2\n3\n4\n5\nmine\n", "1\n2\n3\n4\n5\nmine\n"],
    [
      "one of two changes, in a file with Windows line ends",
      (text: string) => text.replace("five", "5"),
      "one\n2\n3\n4\n5\nmine\n",
      "\r\n",
    ],
  ])("goes back to what was committed: %s", async (_what, committedOf, left, lineEnd = "\n") => {
    const run = shellIn(folder);
    const put = (text: string) => writeFile(at("a.txt"), text.replaceAll("\n", lineEnd));
    await put("1\n2\n3\n4\n5\n6\n");
    // With `core.autocrlf`, Git stores "\n" for a file that has "\r\n" on disk. The committed text
    // then differs from the written one on each line, unless the line ends are converted before
    // they're compared.
    run("git init -q; git config core.autocrlf true; git add a.txt; git commit -qm One");
    await put("1\n2\n3\n4\n5\nmine\n");
    const text = "one\n2\n3\n4\nfive\nmine\n";
    await chatWrites("a.txt", text.replaceAll("\n", lineEnd));
    // The file briefly gets the text to be committed and then its full text again. That has the
    // effect of staging only some of the changes, without an interactive `git add -p`.
    await put(committedOf(text));
    run("git add a.txt; git commit -qm Two");
    await put(text);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
    expect(await readFile(at("a.txt"), "utf8")).toBe(left.replaceAll("\n", lineEnd));
  });

  it.each([
    { what: "all its changes", id: chatId },
    { what: "the last reply", id: lastReplyOf(chatId) },
  ])(
    "doesn't take its revert of $what for the user's work when the chat makes the change again",
    async ({ id }) => {
      // `data` is ignored so that `git add .` and the status of the repository don't pick up that
      // folder.
      shellIn(folder)("echo data > .gitignore; echo 1 > a.txt; git init -q; git add .; git commit -qm One");
      const change = () => runForChat(changes, folder, chatId, "echo 2 | tee a.txt new.txt");
      await change();
      // Automatic commits leave the changes under review, so there's still something to revert
      // although Git has both files committed.
      for (const name of ["a.txt", "new.txt"]) await commitAutomatically(name);
      await fcs["fcs:list"](CALLER, { chatId: id });
      await fcs["fcs:revertAll"](CALLER, { chatId: id });
      // The chat created `new.txt`, so taking that back means deleting it, while `a.txt` gets its
      // "1" again.
      expect(shellIn(folder)("ls *.txt; cat a.txt")).toBe("a.txt\n1");
      changes.beginReply(chatId);
      // The files differ from what the chat last wrote, but only through the revert. An empty
      // answer shows that this difference isn't reported as lost work of the user.
      expect(await change()).toBe("");
      // The counterpart: now the same command does overwrite something of the user, so the chat
      // has to be told. Without this step, the test would also pass if the notice never came.
      await writeFile(at("a.txt"), "mine\n");
      expect(await change()).toContain("thrown away");
    },
  );

  it("has a change under review again that is put back after a commit of something else", async () => {
    const run = shellIn(folder);
    run("echo data > .gitignore; echo 1 > a.txt; git init -q; git add .; git commit -qm One");
    await chatWrites("a.txt", "2\n");
    const reply = { chatId: lastReplyOf(chatId) };
    await list();
    await fcs["fcs:list"](CALLER, reply);
    // The revert hands out the row it has removed. Its `snapshotId` is what `fcs:undoReverts`
    // needs further down.
    const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, reply);
    await list();
    // Commit Two holds nothing of `a.txt`. That file equals its baseline at this point only
    // because of the revert, so its row mustn't be forgotten as if the commit had settled it: the
    // undo still depends on it.
    run("echo 1 > b.txt; git add b.txt; git commit -qm Two");
    await list();
    await fcs["fcs:undoReverts"](CALLER, { ...reply, snapshotIds: [deletedRow?.snapshotId ?? ""] });
    expect(await readFile(at("a.txt"), "utf8")).toBe("2\n");
    expect(await list()).toMatchObject([{ filePath: at("a.txt") }]);
  });

  it("leaves a file alone that the chat has made and the user has committed, and then changed", async () => {
    const run = shellIn(folder);
    run("git init -q");
    // The repository has no commit yet when the chat writes. `takeUpCommits` reads the log from
    // `NO_COMMIT` for a row whose head is null, and finds no earlier text of the file, so the
    // whole of commit One counts as new.
    await chatWrites("a.txt", "1\n2\n");
    run("git add a.txt; git commit -qm One");
    // The file no longer equals the commit, but the commit still equals what the chat wrote.
    // That's enough to accept it, and the added "mine" is the user's own.
    await writeFile(at("a.txt"), "mine\n1\n2\n");
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe("mine\n1\n2\n");
  });

  // After the commit, the chat's lines are part of the baseline, so deleting one is work of the
  // user. In the second case, the baseline is 1, a, b, c, 2 and the file lacks "b". A plain return
  // to the baseline would bring "b" back, which the revert mustn't do.
  it.each([
    { what: "all of the chat's lines", committed: "1\na\nb\nc\n2\n", now: "1\n2\n" },
    { what: "some of the chat's lines", committed: "1\na\nb\nc\n2\n", now: "1\na\nc\n2\n" },
    { what: "a line beside one of the user", committed: "1\na\nb\nc\n2\nmine\n", now: "1\na\nb\n2\nmine\n" },
    { what: "a line and has written others", committed: "1\na\nb\nc\n2\n", now: "mine\n1\na\nc\nmine\n2\n" },
  ])("restores nothing that the user has deleted after a commit: $what", async ({ committed, now }) => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n2\n");
    run("git init -q; git add a.txt; git commit -qm One");
    await chatWrites("a.txt", "1\na\nb\nc\n2\n");
    await writeFile(at("a.txt"), committed);
    run("git commit -qam Two");
    await writeFile(at("a.txt"), now);
    expect(await list()).toEqual([]);
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe(now);
  });

  it("counts a committed part as accepted, also if the user had accepted what the chat had written there before", async () => {
    const run = shellIn(folder);
    const put = (text: string) => writeFile(at("a.js"), text);
    await put("1\n2\n3\n4\n5\n6\n");
    run("git init -q; git add a.js; git commit -qm One");
    await chatWrites("a.js", "1\n2\n3\n4\n5\n6\nadd(1);\nadd(2);\n");
    // This puts `add(1);` and `add(2);` into the accepted text before the chat replaces the second
    // one with `add(3);`.
    await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("a.js"), completed: true });
    await put("1\nmine\n3\n4\n5\n6\nadd(1);\nadd(2);\n");
    await chatWrites("a.js", "1\nmine\n3\n4\n5\n6\nadd(1);\nadd(3);\n");
    // The user's "mine" is taken out for the commit and put back after it. So the commit equals
    // neither the chat's text nor the file, and it has to be merged into the baseline. The
    // accepted text ends in `add(2);` and the commit in `add(3);` at the same place: the commit
    // has to win, or `add(3);` would stay under review.
    await put("1\n2\n3\n4\n5\n6\nadd(1);\nadd(3);\n");
    run("git commit -qam Two");
    await put("1\nmine\n3\n4\n5\n6\nadd(1);\nadd(3);\n");
    expect(await list()).toEqual([]);
  });

  it("doesn't go back behind a commit of which the user has changed a line again", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n2\n3\n");
    run("git init -q; git add a.txt; git commit -qm One");
    await chatWrites("a.txt", "one\n2\n3\n");
    await writeFile(at("a.txt"), "one\n2\nmine\n");
    run("git commit -qam Two");
    // The third line now has three versions: "3" in commit One, "mine" in Two and "mine, again" in
    // the file. The commit matches neither the file nor the chat's text as a whole, yet its "one"
    // is accepted, and the last edit is no work of the chat.
    await writeFile(at("a.txt"), "one\n2\nmine, again\n");
    expect(await list()).toEqual([]);
  });

  // `names` holds the old and the new name that the news should tell. For a moved folder, these
  // are the folders and not the file in them. In the last case the file ends where it began, so
  // both are equal and no rename is to be told.
  it.each([
    { commands: ["mv src/a.txt b.txt"], now: "b.txt" },
    { commands: ["git mv src/a.txt src/b.txt"], now: "src/b.txt" },
    { commands: ["mv src lib"], now: "lib/a.txt", names: ["src", "lib"] },
    { commands: ["mv src/a.txt b.txt; printf '1\n2\n3\nvier\n' > b.txt"], now: "b.txt", text: "vier" },
    { commands: ["mv src/a.txt b.txt", "mv b.txt src/a.txt"], now: "src/a.txt" },
  ])(
    "knows a file by its new path after $commands",
    async ({ commands, now, text = "four", names = ["src/a.txt", now] }) => {
      const run = shellIn(folder);
      await mkdir(at("src"));
      await writeFile(at("src/a.txt"), "1\n2\n3\n4\n");
      // This file and its copy `older.txt` already have the very text that the chat is about to
      // give `src/a.txt`. So equal content alone doesn't show which file has been moved.
      await writeFile(at("src/other.txt"), "1\n2\n3\nfour\n");
      run("cp src/other.txt older.txt; git init -q; echo data > .gitignore; git add src; git commit -qm One");
      await chatWrites("src/a.txt", "1\n2\n3\nfour\n");
      // If the file is open, its new path is noticed before the command has ended.
      const notice = () => changes.followOthersRename(at("src/a.txt"), at(now));
      // `notice` reports the rename from outside as well, so the same move can become known twice
      // and must still count once.
      for (const command of commands) await runForChat(changes, folder, chatId, command, notice);
      expect(events).toContain("fcs:renamed");
      const isNow = [{ filePath: at(now), added: 1, removed: 1, currentContent: `1\n2\n3\n${text}\n` }];
      expect(await list()).toMatchObject(isNow);
      // Asking with the former path has to lead to the new one too, since others may still hold
      // the old name.
      expect(changes.pathsOf(at("src/a.txt"))).toEqual(expect.arrayContaining([at("src/a.txt"), at(now)]));
      const nameNews = (from: string, to: string) =>
        from === to ? [] : [{ formerPath: at(from), filePath: at(to) }];
      // The last reply is reverted and restored first, then the whole chat. The second round
      // starts from what the first undo left, so it also checks that the undo brought the file,
      // its name and its counts back completely.
      for (const id of [lastReplyOf(chatId), chatId]) {
        const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId: id });
        expect(await readFile(at("src/a.txt"), "utf8")).toBe("1\n2\n3\n4\n");
        expect(await list()).toEqual([]);
        // Each check expects the news of one step only, so what `takeNews` has returned must not
        // come again. After the revert the names are told from new to old, after the undo from old
        // to new.
        expect(await changes.takeNews(chatId)).toEqual([
          { filePath: at("src/a.txt"), isPutBack: false },
          ...nameNews(names[1], names[0]),
        ]);
        await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds: [String(deletedRow?.snapshotId)] });
        expect(await list()).toMatchObject(isNow);
        expect(await changes.takeNews(chatId)).toEqual([
          { filePath: at(now), isPutBack: true },
          ...nameNews(names[0], names[1]),
        ]);
      }
    },
  );

  it("knows files that a loop has renamed, so that the user's later work in them goes back too", async () => {
    const run = shellIn(folder);
    // Nine equal lines and a "4" make each file distinct from the others. They also keep
    // `lib/a.md` recognizable: after `sed` has changed its last line, nine of its ten lines are
    // still those of `a.txt`.
    for (const name of ["a", "b", "c"]) await writeFile(at(`${name}.txt`), `${`${name}\n`.repeat(9)}4\n`);
    run("echo data > .gitignore; git init -q; git add *.txt; git commit -qm One");
    // The shell works out the names in the loop, so the command's text doesn't contain the new
    // paths. The backslash keeps `${f%.txt}` from being filled in by the template string.
    const command = `mkdir lib; for f in *.txt; do git mv "$f" "lib/\${f%.txt}.md"; done; sed -i s/4/four/ lib/a.md`;
    await runForChat(changes, folder, chatId, command);
    expect(await list()).toMatchObject([
      { moved: { from: at("a.txt"), to: at("lib/a.md") }, added: 1, removed: 1 },
      { moved: { from: at("b.txt"), to: at("lib/b.md") }, added: 0 },
      { moved: { from: at("c.txt"), to: at("lib/c.md") }, added: 0 },
    ]);
    // No command of the chat has changed the text of this file, only its name. The revert has to
    // give it the old name back and keep the line added here.
    await writeFile(at("lib/b.md"), `${"b\n".repeat(9)}4\nmine\n`);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect([await readFile(at("a.txt"), "utf8"), await readFile(at("b.txt"), "utf8")]).toEqual([
      `${"a\n".repeat(9)}4\n`,
      `${"b\n".repeat(9)}4\nmine\n`,
    ]);
  });

  it("leaves what Git brings in a merge, and what the user writes beside a command, out of the review", async () => {
    const run = shellIn(folder);
    const text = (first: string, last: string) => `${first}\n2\n3\n4\n5\n6\n${last}\n`;
    for (const name of ["a.txt", "b.txt"]) await writeFile(at(name), text("1", "7"));
    run("echo data > .gitignore; git init -qb main; git add *.txt; git commit -qm One; git switch -qc side");
    await chatWrites("a.txt", text("one", "7"));
    await chatWrites("b.txt", text("one", "7"));
    await writeFile(at("a.txt"), text("one", "mine"));
    // On `side`, both files are committed with the chat's "one", and `a.txt` with the user's
    // "mine" too. So the review is empty before the branches part.
    run("git commit -qam Two");
    expect(await list()).toEqual([]);
    run("git switch -q main; echo else > a.txt; git commit -qam Three");
    expect(await list()).toEqual([]);
    // `a.txt` differs on both branches and gets a conflict, so Git exits with an error that `||
    // true` hides. `b.txt` gets "one" from `side`. Although the chat ran the command, neither is
    // new work of the chat.
    await runForChat(changes, folder, chatId, "git merge -q side || true");
    expect(await list()).toEqual([]);
    await chatWrites("a.txt", text("one", "mine"));
    await runForChat(changes, folder, chatId, "git add a.txt && git commit -qm Four");

    await chatWrites("b.txt", text("two", "7"));
    // The three calls that surround a command are made by hand here, so that the user's write
    // falls between its start and its end. The empty list says that the command itself has written
    // nothing.
    await changes.beginCommand(chatId);
    await writeFile(at("b.txt"), text("two", "mine"));
    await changes.noteCommandWrites(chatId, []);
    await changes.checkAfterCommand(chatId);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // The chat's "two" goes back to the committed "one", not to the "1" from before the chat, and
    // the "mine" written during the command stays.
    expect(await readFile(at("b.txt"), "utf8")).toBe(text("one", "mine"));
  });

  // Entries of `after` are separated by a `list()`, and commands within one entry aren't. In the
  // second case, commit Two is made and dropped from the branch before the review looks again, so
  // it can be found in Git's log of moves but no longer in the branch's history.
  it.each([
    { after: ["git commit -qam Two", "git reset -q HEAD~1"], left: "one\n2\n3\n4\nmine\n" },
    {
      after: ["git commit -qam Two; git reset -q --hard HEAD~1; echo mine >> a.txt"],
      left: "1\n2\n3\n4\n5\nmine\n",
    },
    { after: ["git switch -qc side; git commit -qam Two; git switch -q main; git switch -q side"] },
    {
      after: [
        "git switch -qc side; git commit -qam Two; echo theirs > b.txt; save Three",
        "git switch -q main; echo ours > b.txt; save Four; git merge -q side || true",
      ],
    },
  ])("neither reviews nor reverts what was committed, after $after", async ({ after, left }) => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n");
    run("echo data > .gitignore; git init -qb main; save One");
    await chatWrites("a.txt", "one\n2\n3\n4\n5\n");
    await writeFile(at("a.txt"), "one\n2\n3\n4\nmine\n");
    for (const commands of after) {
      await list();
      // Git's log only tells places with the same commit apart by the second.
      run(`export GIT_COMMITTER_DATE='2040-01-01 00:00:00 +0000'; ${commands}`);
    }
    expect(await list()).toEqual([]);
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // Without a `left`, the file must end as it was committed, even where switching branches has
    // taken the chat's line away and brought it back.
    expect(await readFile(at("a.txt"), "utf8")).toBe(left ?? "one\n2\n3\n4\nmine\n");
  });

  // A stash takes the chat's changes out of the file without anyone having accepted or reverted
  // them. In the second case, a commit is made while they're away, and that one mustn't settle
  // them either.
  it.each([
    { commands: ["git stash -q", "git stash pop -q"] },
    {
      commands: ["git stash -q", "echo theirs >> a.txt; git commit -qam Two", "git stash pop -q"],
      added: "theirs\n",
    },
    {
      commands: [
        "git stash -q; git switch -qc side; echo theirs >> a.txt; git commit -qam Two; git switch -q -; git stash pop -q",
      ],
    },
  ])(
    "reviews the chat's changes again, without the user's, after $commands",
    async ({ commands, added = "" }) => {
      const run = shellIn(folder);
      await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n6\n");
      run("echo data > .gitignore; git init -q; save One");
      await chatWrites("a.txt", "one\n2\n3\n4\n5\n6\n");
      await writeFile(at("a.txt"), "one\n2\nmine\n4\n5\n6\n");
      for (const command of commands) {
        // One file is under review before the first command. Before any later one the stash holds
        // the changes, so there's nothing to show.
        expect(await list()).toHaveLength(command === commands[0] ? 1 : 0);
        run(`export GIT_COMMITTER_DATE='2040-01-01 00:00:00 +0000'; ${command}`);
      }
      // One line added and one removed is the chat's "one" for "1". The user's "mine" came back
      // from the same stash and mustn't be counted.
      expect(await list()).toMatchObject([{ added: 1, removed: 1 }]);
      await fcs["fcs:revertAll"](CALLER, { chatId });
      expect(await readFile(at("a.txt"), "utf8")).toBe(`1\n2\nmine\n4\n5\n6\n${added}`);
    },
  );

  it("leaves a file alone while a merge has conflicts in it, and also when the user has given the merge up", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n2\n3\n");
    run("echo data > .gitignore; git init -q; save One");
    await chatWrites("a.txt", "one\n2\n3\n");
    // The stashed "one" and the committed "theirs" both replace the "1", so `git stash pop` leaves
    // conflict markers in the file and fails, hence the `|| true`.
    run("git stash -q; sed -i s/1/theirs/ a.txt; git commit -qam Two; git stash pop -q || true");
    const revert = async () => {
      await list();
      await fcs["fcs:revertAll"](CALLER, { chatId });
      return readFile(at("a.txt"), "utf8");
    };
    expect(await revert()).toMatch(/^<{7} .*\ntheirs\n(.*\n)*one\n/);
    // Taking the committed version drops the chat's "one" along with the markers. The second
    // revert must then keep "theirs" and not return to the "1" from which the chat started.
    run("git checkout -q HEAD -- a.txt");
    expect(await revert()).toBe("theirs\n2\n3\n");
  });

  it("leaves nothing staged of what it takes back, and all else as it was staged", async () => {
    const run = shellIn(folder);
    await mkdir(at("src"));
    const names = [
      "src/a.txt",
      "b.txt",
      "gone.txt",
      "edited.txt",
      "inPart.txt",
      "mine.txt",
      "both.txt",
      "some.txt",
      "renamed.txt",
    ];
    for (const name of names) await writeFile(at(name), `${name}\n2\n3\n`);
    // `tee` appends "more" to `mine.txt` and passes it on to `both.txt`. With the next command,
    // the index holds work of the user in three files, and `some.txt` has one more line that isn't
    // staged.
    run("git init -q; echo data > .gitignore; save One; echo more | tee -a mine.txt >> both.txt");
    run("git add mine.txt both.txt; echo staged >> some.txt; git add some.txt; echo not staged >> some.txt");
    await chatWrites("some.txt", "some.txt\ntwo\n3\nstaged\nnot staged\n");
    await chatWrites("edited.txt", "changed\n");
    await chatWrites("inPart.txt", "changed\n2\nthree\n");
    await chatWrites("both.txt", "both.txt\ntwo\n3\nmore\n");
    // The chat stages edits, moves, a deletion and a new file itself. Reverting only the working
    // tree would leave all these in the index.
    const command = `git add edited.txt inPart.txt
      git mv src lib; git mv b.txt c.txt; git mv renamed.txt d.txt; git rm -q gone.txt; echo new > new.txt; git add new.txt`;
    await runForChat(changes, folder, chatId, command);
    await chatWrites("c.txt", "changed\n");
    // A new file takes the place of one that has just been moved to `d.txt`. The revert has to
    // remove it and bring the moved file back to the same path.
    await chatWrites("renamed.txt", "see d.txt\n");
    await chatWrites("edited.txt", "changed again\n");
    await list();
    // Change 0 is the first line and is rejected, change 1 is "three" and is accepted. So
    // `inPart.txt` keeps a staged change while the other one leaves the index.
    const inPart = { filePath: at("inPart.txt"), decisions: { 0: false, 1: true } };
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [inPart] });
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // The first column is the index, the second the working tree. `some.txt` has both since its
    // last line was never staged, and a file that's missing here equals the commit in both.
    expect(run("git status --porcelain").split("\n")).toEqual([
      "M  both.txt",
      "M  inPart.txt",
      "M  mine.txt",
      "MM some.txt",
    ]);
    // `git show :path` prints the staged text. It proves that "not staged" didn't slip into the
    // index when "two" was taken back.
    expect(run("git show :inPart.txt :some.txt")).toBe("inPart.txt\n2\nthree\nsome.txt\n2\n3\nstaged");
  });

  it("stages no plain text of a file that Git encrypts", async () => {
    const run = shellIn(folder);
    await writeFile(at("secret.txt"), "1\n2\n3\n");
    // The filter stands in for encryption: digits become letters on the way into Git, so 1, 2, 3
    // is stored as b, c, d, and a checkout turns them back.
    run(
      "git init -q; git config filter.crypt.clean 'tr 0-9 a-j'; git config filter.crypt.smudge 'tr a-j 0-9'",
    );
    run("echo data > .gitignore; echo 'secret.txt filter=crypt' > .gitattributes; save One");
    await chatWrites("secret.txt", "4\n2\n5\n");
    // Git only relies on a file's timestamp if it's older than the index. Otherwise it reads the file.
    run("sleep 1; git add secret.txt");
    await list();
    const inPart = { filePath: at("secret.txt"), decisions: { 0: false, 1: true } };
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [inPart] });
    expect(await readFile(at("secret.txt"), "utf8")).toBe("1\n2\n5\n");
    // The file keeps the accepted "5", but the index is back at the committed b, c, d. Had the
    // file's text been staged without the filter, digits would show up here.
    expect(run("git show :secret.txt")).toBe("b\nc\nd");
  });

  it("tells the former name of a renamed file that stays as it is", async () => {
    shellIn(folder)("git init -q; echo data > .gitignore");
    await writeFile(at("a.txt"), "1\n");
    await chatWrites("a.txt", "one\n");
    await runForChat(changes, folder, chatId, "mv a.txt b.txt");
    // The user replaces the only line that the chat had changed, so the chat's part can't be taken
    // back on its own. The file stays, and the result still has to say that it was `a.txt` before.
    await writeFile(at("b.txt"), "mine\n");
    await list();
    const [left] = await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(left).toMatchObject({ filePath: at("b.txt"), isMixed: true, formerPath: at("a.txt") });
  });

  it("keeps no copies of files that were committed long ago", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n");
    run("git init -q; git add a.txt; git commit -qm One");
    await chatWrites("a.txt", "2\n");
    run("git commit -qam Two");
    expect(await readdir(await startAWeekLater())).toEqual(["snapshots.json"]);
  });

  it("counts committed files as accepted, also those that aren't text", async () => {
    const run = shellIn(folder);
    // The empty commit gives the repository a head without any file in it, so both files are new
    // in commit Two.
    run("git init -q; git commit -q --allow-empty -m One");
    // These bytes aren't text, so there are no lines to merge. The file can be accepted because
    // the commit equals what was written as a whole.
    await chatWrites("a.png", Buffer.from([0, 255]));
    await chatWrites("b.txt", "new\n");
    run("git add a.png b.txt; git commit -qm Two");
    expect(await list()).toEqual([]);
  });

  it("doesn't go back behind a committed merge, also where it has left the file as it was", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n");
    run("git init -q; git add a.txt; git commit -qm One; git branch other");
    run("echo ours > a.txt; git commit -qam Two");
    run("git switch -q other; echo theirs > a.txt; git commit -qam Three; git switch -q -");
    run("git merge -q other || true");
    expect(await readFile(at("a.txt"), "utf8")).toContain("<<<<<<<");
    // The chat settles the conflict with exactly the text of the current branch. The merge commit
    // then leaves `a.txt` the same as in its first parent, so comparing the two commits shows no
    // change. That the baseline still holds the conflict markers tells that the commit has settled
    // something.
    await chatWrites("a.txt", "ours\n");
    expect(await list()).toHaveLength(1);
    run("git add a.txt; git commit -q --no-edit");
    await chatWrites("a.txt", "ours\nmore\n");
    expect(await list()).toMatchObject([{ baselineContent: "ours\n" }]);
  });

  it("counts what the user has committed as accepted, but not what was committed automatically", async () => {
    for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
    // The environment belongs to the whole process, so it's restored when the test ends, also
    // after a failed check.
    onTestFinished(() => void vi.unstubAllEnvs());
    const run = shellIn(folder);
    run("git init -q; echo data > .gitignore; save One");
    // The commits of the user and the automatic ones alternate, and the review only looks after
    // the last. So each commit has to be judged by itself: comparing the first state with the last
    // would accept all four files or none.
    for (const name of ["a", "b", "c", "d"]) await chatWrites(name, "new\n");
    run("git add a; git commit -qm Two");
    await commitAutomatically("b");
    run("git add c; git commit -qm Three");
    await commitAutomatically("d");
    expect(await list()).toMatchObject([{ filePath: at("b") }, { filePath: at("d") }]);
  });

  // An automatic commit takes the whole file, so what the user commits later accepts none of the
  // chat's lines. In the case with deleted lines, the chat had removed 2 and 3 and the user wrote
  // "mine" in their place: the revert brings both back and keeps "mine" after them.
  it.each([
    { what: "a line elsewhere", now: "1\na\nb\n2\n3\n4\nmine\n", left: "1\n2\n3\n4\nmine\n" },
    { what: "a comment right above them", now: "1\n// mine\na\nb\n2\n3\n4\n", left: "1\n// mine\n2\n3\n4\n" },
    { what: "one of them", now: "1\na\n2\n3\n4\n", left: "1\n2\n3\n4\n" },
    {
      what: "a line elsewhere, with one of theirs where the chat had deleted some",
      chats: "1\n4\n",
      committed: "1\nmine\n4\n",
      now: "1\nmine\n4\nmine too\n",
      left: "1\n2\n3\nmine\n4\nmine too\n",
    },
    {
      what: "a line elsewhere, and then another one",
      now: "1\na\nb\n2\n3\n4\nmine\n",
      later: "mine\n1\na\nb\n2\n3\n4\nmine\n",
      left: "mine\n1\n2\n3\n4\nmine\n",
    },
    {
      what: "a line elsewhere, in a file with Windows line ends",
      now: "1\na\nb\n2\n3\n4\nmine\n",
      left: "1\n2\n3\n4\nmine\n",
      lineEnd: "\r\n",
    },
  ])(
    "still takes back changes that were committed automatically when the user has then changed and committed $what",
    async ({ chats = "1\na\nb\n2\n3\n4\n", committed = chats, now, later, left, lineEnd = "\n" }) => {
      for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
      onTestFinished(() => void vi.unstubAllEnvs());
      const run = shellIn(folder);
      const lines = (text: string) => text.replaceAll("\n", lineEnd);
      await writeFile(at("a.js"), lines("1\n2\n3\n4\n"));
      run("git init -q; git config core.autocrlf true; echo data > .gitignore; save One");
      await chatWrites("a.js", lines(chats));
      await writeFile(at("a.js"), lines(committed));
      await commitAutomatically("a.js");
      // A missing `later` becomes an empty list that `flat()` drops. The `list()` before each
      // write lets the review take in the commit before, first of all the automatic one.
      for (const text of [now, later ?? []].flat()) {
        await list();
        await writeFile(at("a.js"), lines(text));
        run("git commit -qam Mine");
      }
      expect(await list()).toHaveLength(1);
      await fcs["fcs:revertAll"](CALLER, { chatId });
      expect(await readFile(at("a.js"), "utf8")).toBe(lines(left));
    },
  );

  it.each([
    { what: "deleted", command: "rm a.js" },
    { what: "put back", command: "git checkout -q HEAD~1 -- a.js; git reset -q" },
    { what: "moved", command: "mkdir lib; mv a.js lib/b.js" },
  ])(
    "goes on with the review of a committed file that another chat had $what until that was reverted",
    async ({ command }) => {
      for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
      onTestFinished(() => void vi.unstubAllEnvs());
      const run = shellIn(folder);
      await writeFile(at("a.js"), "1\n2\n3\n");
      run("git init -q; printf 'data\\n.vantre\\n' > .gitignore; save One");
      await chatWrites("a.js", "1\na\n2\n3\n");
      await commitAutomatically("a.js");
      // The other chat changes a file that's also under review for the first chat. Its revert has
      // to bring back the first chat's text, with the "a" still counted as that chat's work.
      await runForChat(changes, folder, "chat-b", command);
      await list();
      await fcs["fcs:list"](CALLER, { chatId: "chat-b" });
      await fcs["fcs:revertAll"](CALLER, { chatId: "chat-b" });
      await writeFile(at("a.js"), "1\na\n2\n3\nmine\n");
      run("git commit -qam Mine");
      // The user's "mine" has joined the baseline while "a" hasn't, so "a" is still what the
      // review shows.
      expect(await list()).toMatchObject([{ filePath: at("a.js"), baselineContent: "1\n2\n3\nmine\n" }]);
    },
  );

  it("finds the log of commits in a worktree, so that it hears of them", async () => {
    const run = shellIn(folder);
    // In a linked worktree, `.git` is a file that points into the main repository. The log is
    // therefore not below the worktree's own folder and has to be looked up.
    run("git init -q main; cd main; git commit -q --allow-empty -m One; git worktree add -q ../tree");
    const log = await findLog(at("tree"));
    expect(await readFile(log, "utf8")).toContain("\n");
  });

  it("hears of a commit, and tells which calls' work a revert took back", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n");
    run("git init -q; git add a.txt; git commit -qm One");
    await chatWrites("a.txt", "2\n", chatId, "committed");
    await chatWrites("b.txt", "new\n", chatId, "committed");
    await fcs["fcs:start-watch"](CALLER, { chatId });
    await list();
    run("git add b.txt; git commit -qam Two");
    // Nothing asks for the review after the commit, so the event has to come from the watch. It
    // arrives some time later, hence the wait of up to ten seconds.
    await vi.waitFor(() => expect(events).toContain("fcs:captured externalChange"), 10_000);
    await fcs["fcs:stop-watch"](CALLER, { chatId });

    await chatWrites("a.txt", "3\n", chatId, "first");
    await chatWrites("a.txt", "4\n", chatId, "second");
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe("2\n");
    // The call "committed" is missing because its work was accepted with the commit. The revert
    // went back to "2", and so undid only the two later calls.
    expect(await fcs["fcs:reverts"](CALLER, { chatId })).toMatchObject([{ calls: ["first", "second"] }]);
  });
});
