/*
 * Checks, with real files in a test folder, that a revert takes back what the chat has written and
 * leaves what somebody else has. `chatWrites` writes as the chat, while a plain `writeFile` or
 * `writeForUser` stands for another hand, such as the user, a formatter or Git. `list()` then
 * gives the changes under review, and the `fcs` handlers revert, accept or undo them. The order of
 * these calls is part of each case: many tests call `list()` after a write from outside, even
 * where its result isn't used, so that this state of the file is looked at before the next step.
 * Where the two kinds of work can't be separated, the tests expect a file left whole, or a
 * document's former text with the user's version kept beside it.
 */
import { readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { basename } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { type AcceptedMap, lastReplyOf } from "../../contract";
import {
  at,
  CALLER,
  changes,
  chatId,
  chatWrites,
  fcs,
  folder,
  list,
  start,
} from "../../tests/support/reviewedFiles";
import { writeProjectFile } from "../disk/writeFile";

// The chat turns 1 into "one" and later 3 into "three", while "mine" and "top" come from outside.
// So two lines count as added and two as removed, and the revert gives 1, 2, 3 back between the
// two foreign lines.
it("takes back only what the chat wrote, with a change by hand between two of its own", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  await writeFile(at("a.txt"), "one\n2\n3\nmine\n");
  await chatWrites("a.txt", "one\n2\nthree\nmine\n");
  await writeFile(at("a.txt"), "top\none\n2\nthree\nmine\n");
  // This command writes nothing itself. The line "top" was there before it began, so the check
  // afterwards must not count it as possible work of the command. Otherwise the file would be
  // mixed, and the revert below, which doesn't ask the user, would leave it as it is.
  await changes.beginCommand(chatId);
  await changes.checkAfterCommand(chatId);
  expect(await list()).toMatchObject([{ added: 2, removed: 2 }]);
  await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
  expect(await readFile(at("a.txt"), "utf8")).toBe("top\n1\n2\n3\nmine\n");
});

it("keeps what the user writes while a command of the chat runs", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await writeFile(at("b.txt"), "1\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  await chatWrites("b.txt", "one\n");
  await changes.beginCommand(chatId);
  // `writeForUser` says whose write this is, so "mine" counts as the user's even while a command
  // runs. The plain write to b.txt says nothing, so that line may come from either and is reviewed
  // like the chat's work.
  await changes.writeForUser(at("a.txt"), () => writeFile(at("a.txt"), "one\n2\n3\nmine\n"));
  await writeFile(at("b.txt"), "one\nby another editor, or by the command\n");
  await chatWrites("b.txt", "two\nby another editor, or by the command\n");
  await changes.checkAfterCommand(chatId);
  // In a.txt only "one" is the chat's. In b.txt both lines count: "two", and the one of unknown
  // origin.
  expect(await list()).toMatchObject([{ added: 1 }, { added: 2 }]);
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
  // `isUnseen` stands for a revert without asking the user. It goes through for a.txt but leaves
  // b.txt alone, as `isMixed` tells.
  expect(answers).toMatchObject([{ reverted: true }, { isMixed: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n3\nmine\n");
});

// Covers the three kinds of change at once: a changed file, a new one and a deleted one. Putting
// away the new file means deleting it, and putting away the deletion means writing the file again.
it("still knows the chat's changes after the user has put them away and taken them back", async () => {
  await writeFile(at("a.txt"), "1\n2\n");
  await chatWrites("a.txt", "one\n2\n");
  await chatWrites("new.txt", "x\n");
  await writeFile(at("gone.txt"), "1\n");
  await chatWrites("gone.txt", null);
  const listed = await list();
  await rm(at("new.txt"));
  await writeFile(at("gone.txt"), "1\n");
  // The user looks at another branch meanwhile.
  for (const text of ["1\n2\n", "1\nzwei\n", "1\n2\n"]) {
    // The text with "zwei" equals neither the chat's text nor the first baseline. For such cases
    // `readOwn` keeps copies of both from before the first foreign change, and `row.away` keeps
    // the hash by which the chat's text is known when it comes back.
    await writeFile(at("a.txt"), text);
    expect(await list()).toEqual([]);
  }
  await writeFile(at("a.txt"), "one\n2\n");
  await writeFile(at("new.txt"), "x\n");
  await rm(at("gone.txt"));
  // Compares whole entries, so after the detour nothing in the list may differ from what it was
  // before, not just the counts.
  expect(await list()).toEqual(listed);
});

// The user turns "one" back into 1 and 5 into "mine". What is left of the chat's is "three" for 3,
// hence one line added and one removed. The restored 1 must not show up as a change of anybody's.
it("leaves what the user has undone by hand, beside what they wrote, out of the review", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n");
  await chatWrites("a.txt", "one\n2\nthree\n4\n5\n");
  await writeFile(at("a.txt"), "1\n2\nthree\n4\nmine\n");
  expect(await list()).toMatchObject([{ added: 1, removed: 1 }]);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n3\n4\nmine\n");
});

it.each([
  ["deleted", "1\n4\n", "1\n2\n4\n"],
  ["replaced", "1\nx\n4\n", "1\n2\nx\n4\n"],
])(
  "brings no line back twice where the user has restored one of those that the chat had %s",
  async (_, chats, users) => {
    await writeFile(at("a.txt"), "1\n2\n3\n4\n");
    await chatWrites("a.txt", chats);
    await writeFile(at("a.txt"), users);
    // The chat has taken out 2 and 3, and the user has put 2 back. Adding this 2 to the baseline
    // as a new line would give 1, 2, 2, 3, 4. The baseline has to stay at 1, 2, 3, 4, as it has
    // the line already.
    expect(await list()).toMatchObject([{ baselineContent: "1\n2\n3\n4\n", currentContent: users }]);
    await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
    expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n3\n4\n");
  },
);

it.each([
  ["", "1\n\nmine\n\nchat\n"],
  ["", "1\n\nchat\n\nmine\n"],
  ["\n2\n", "1\n\nmine\n\nchat\n\n2\n"],
  ["\n2\n", "1\n\nchat\n\nmine\n\n2\n"],
])(
  "takes back the chat's paragraph alone where the user has added one beside it: %j, %j",
  async (end, text) => {
    await writeFile(at("a.txt"), `1\n${end}`);
    await chatWrites("a.txt", `1\n\nchat\n${end}`);
    await writeFile(at("a.txt"), text);
    // Two added lines are the chat's paragraph and one blank line. With "mine" beside it there are
    // two blank lines that look the same, and just one of them may go, or the user's paragraph
    // would stick to its neighbour or be left with a gap.
    expect(await list()).toMatchObject([{ added: 2, removed: 0 }]);
    await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
    expect(await readFile(at("a.txt"), "utf8")).toBe(`1\n\nmine\n${end}`);
  },
);

// A line break at the end goes with whoever has added or removed it. In the fifth case the chat
// has added it to "1\n2", so it's gone from what is left, although the user has written at the
// top. In the last case the user has added it, so it stays after "one" is back to 1.
it.each([
  ["1", "1\n\nchat", "1\n\nchat\n\nmine", "1\n\nmine"],
  ["1", "1\n\nchat\n", "1\n\nchat\n\nmine", "1\n\nmine"],
  ["1\n", "1\n\nchat", "1\n\nchat\n\nmine\n", "1\n\nmine\n"],
  ["1\r\n2", "1\r\n2\r\nchat", "1\r\n2\r\nchat\r\nmine", "1\r\n2\r\nmine"],
  ["1\n2", "1\n2\nchat\n", "mine\n1\n2\nchat\n", "mine\n1\n2"],
  ["1\n2", "one\n2", "one\n2\n", "1\n2\n"],
])(
  "takes no line for changed that only gets or loses the line break at the end of the text: %j, %j, %j",
  async (before, chats, users, left) => {
    await writeFile(at("a.txt"), before);
    await chatWrites("a.txt", chats);
    await writeFile(at("a.txt"), users);
    expect(await list()).toMatchObject([{ baselineContent: left }]);
    expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
    expect(await readFile(at("a.txt"), "utf8")).toBe(left);
  },
);

it("deletes a file that the chat has made if the user has only added empty lines", async () => {
  await chatWrites("a.txt", "1\n2\n");
  await writeFile(at("a.txt"), "1\n2\n\n");
  // For a file that the chat has made, `moveToBaseline` empties the baseline instead of adding
  // others' lines to it. So `baselineExisted` stays false, and the revert deletes the file rather
  // than leaving one with nothing but an empty line.
  expect(await list()).toMatchObject([{ baselineExisted: false, currentContent: "1\n2\n\n" }]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  await expect(stat(at("a.txt"))).rejects.toThrow("ENOENT");
});

// The third argument of `save` is the text that the user had before them when they began to edit.
// Their work is what differs from that, not what differs from the file on the disk.
it("takes for the user's what they save over the chat's change, also right beside it, until they undo that", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n");
  await chatWrites("a.txt", "1\n2\nthree\n4\n");
  const chats = "one\ntwo\nthree\nfour\n";
  await chatWrites("a.txt", chats);
  const mine = "1\n2\nmine\nthree\nvier\n";
  const save = (text: string, editedFrom: string) =>
    changes.writeForUser(at("a.txt"), () => writeFile(at("a.txt"), text), editedFrom);
  // The user has started from the chat's first text and hasn't seen its second. Compared with that
  // start, they have inserted "mine" and turned 4 into "vier". The chat's "one", "two" and "four"
  // are overwritten, so "three" for 3 is all that is left of its work, and the baseline has 3 in
  // that place.
  await save(mine, "1\n2\nthree\n4\n");
  const baselineContent = "1\n2\nmine\n3\nvier\n";
  expect(await list()).toMatchObject([{ baselineContent, currentContent: mine }]);
  // Now the start and the saved text are the same, so the save brings no new work of the user's.
  // The baseline stays as it was, and the chat's whole text is under review against it.
  await save(chats, chats);
  expect(await list()).toMatchObject([{ baselineContent, currentContent: chats }]);
});

it("tells the user's lines apart from those of the chat that they have changed as well, also after a stash", async () => {
  const [before, users] = ["1\n2\n3\n4\n5\n", "one\n2\nthree, and mine\n4\nmine\n"];
  await writeFile(at("a.txt"), before);
  await chatWrites("a.txt", "one\n2\nthree\n4\n5\n");
  // The middle round puts the old text back, as `git stash` does, and the list must be empty. In
  // the last round the hash equals `row.away`, so the changes are "back". `moveToBaseline` then
  // treats them as "there", so that the user's lines are told apart again.
  for (const text of [users, before, users]) {
    await writeFile(at("a.txt"), text);
    // "mine" for 5 is the user's and goes into the baseline. "three, and mine" is a line of the
    // chat that the user has changed, so the baseline keeps 3 there. This leaves two lines on each
    // side: "one" and the changed third line against 1 and 3.
    const open = [{ baselineContent: "1\n2\n3\n4\nmine\n", added: 2, removed: 2 }];
    expect(await list()).toMatchObject(text === users ? open : []);
  }
});

it.each([
  [
    "after the user has written between two changes of the chat",
    "1\n2\n3\n",
    ["1\n2\n3\n", "1\n2\n", "1\n2\nmine\n", "1\nmine\n"],
  ],
  ["without the user's line right below what the chat has deleted", "1\n2\n", ["1\n2\nmine\n", "1\nmine\n"]],
  [
    "with a line of somebody else in place of the chat's",
    "1\n2\ntheirs\n",
    ["1\n2\n", "1\n2\nchat\n", "1\n2\nchat\nmine\n"],
  ],
])("reviews nothing while Git has put another version there, %s", async (_, older, texts) => {
  // Texts at even places come from somebody else, those at odd places from the chat. In the first
  // case the chat deletes 3, the user adds "mine", and then the chat deletes 2.
  for (const [index, text] of texts.entries())
    await (index % 2 ? chatWrites("a.py", text) : writeFile(at("a.py"), text));
  const listed = await list();
  expect(listed).toHaveLength(1);
  // None of these older versions has the line "mine", so they don't equal a baseline that holds
  // the user's work. That the chat's changes are gone has to be found out by taking them out of
  // the file and seeing that nothing changes.
  await writeFile(at("a.py"), older);
  expect(await list()).toEqual([]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  // With nothing under review, a revert must not write at all. Otherwise lines of the former
  // baseline would end up in the version that Git has put there.
  expect(await readFile(at("a.py"), "utf8")).toBe(older);
  await writeFile(at("a.py"), String(texts.at(-1)));
  expect(await list()).toEqual(listed);
});

// The chat's whole change is one line without any word, `});` or an empty one. Such lines are too
// common to tell by their text whose they are, but they still have to go with the revert.
it.each([
  ["a bracket", "f(() => {\n  a\n", "f(() => {\n  a\n});\n"],
  ["a blank line", "a\nb\n", "a\n\nb\n"],
])("takes back %s of the chat where the user has written elsewhere", async (_, before, after) => {
  await writeFile(at("a.ts"), `${before}c\n`);
  await chatWrites("a.ts", `${after}c\n`);
  await writeFile(at("a.ts"), `${after}c\nmine\n`);
  await list();
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await readFile(at("a.ts"), "utf8")).toBe(`${before}c\nmine\n`);
});

it("takes back the last reply's changes to a text of the chat, and leaves the user's own words", async () => {
  const save = (text: string) => changes.writeForUser(at("a.md"), () => writeFile(at("a.md"), text));
  const edit = async (from: string, to: string) =>
    chatWrites("a.md", (await readFile(at("a.md"), "utf8")).replace(from, to));
  await chatWrites("a.md", "Courses begin in May.\n\nItalian is new.\n\nFrench is full.\n\nAsk us.\n");
  const first =
    "Courses begin in May. I wellcome you.\n\nItalian is new.\n\nFrench is full.\n\nMine.\n\nAsk us.\n";
  await save(first);
  // What the chat writes from here on belongs to its last reply. The text so far, with the user's
  // misspelt sentence and the paragraph "Mine.", is what a revert of that reply has to return to.
  changes.beginReply(chatId);
  await edit("wellcome", "welcome");
  await edit("new.", "new. It is easy.");
  await save((await readFile(at("a.md"), "utf8")).replace("easy.", "easy. Bring a friend."));
  await edit("full.", "full. Try Spanish. It is near.");
  await edit("Ask us.", "Ask us. Or write.");
  await save(
    (await readFile(at("a.md"), "utf8"))
      .replace("Or write.", "Or write to Ms Hill.")
      .replace("Mine.", "My own."),
  );
  const reply = lastReplyOf(chatId);
  // The last reply has a review of its own beside that of the whole chat, so it's listed and
  // reverted under its own name.
  await fcs["fcs:list"](CALLER, { chatId: reply });
  await fcs["fcs:revertAll"](CALLER, { chatId: reply, isUnseen: true });
  // The misspelling comes back, since its correction was the reply's. "Bring a friend." stays
  // although the sentence before it goes. The user's addition inside the reply's own sentence "Or
  // write." goes along with that sentence, while "My own." stays, as it changes a paragraph of the
  // user's.
  expect(await readFile(at("a.md"), "utf8")).toBe(
    first.replace("new.", "new. Bring a friend.").replace("Mine.", "My own."),
  );
});

it("leaves what the user has written in a sentence, and behind it, when the chat's corrections there go", async () => {
  // `word` and `comma` are what the chat corrects. `mine` stands between these two places in the
  // same sentence, and `more` behind it, so a revert by whole lines or sentences couldn't pass.
  const text = (word: string, comma: string, mine = "", more = "") =>
    `Hello.\n\nA ${word} of mine${mine} and who wants${comma} may come.${more}\n`;
  await writeFile(at("a.md"), text("confesion", ""));
  await chatWrites("a.md", text("confession", ","));
  await writeFile(at("a.md"), text("confession", ",", ", honestly,", " That is all."));
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.md"), "utf8")).toBe(text("confesion", "", ", honestly,", " That is all."));
});

describe("taking back a chat's corrections, and undoing that, leaves what the user has since done in the same paragraph", () => {
  const thanks = (the = "teh") => `My thanks go to ${the} city of Kiel for the room.`;
  const geese = (bitten = "biten") =>
    `The geese of Saltmarsh exist. One of them has ${bitten} me in the leg.`;
  const text = (first: string, second: string) => `# Thanks\n\n${first}\n\n${second}\n\nJune 2026\n`;
  const before = text(thanks(), geese());
  const after = text(thanks("the"), geese("bitten"));

  // Each edit is applied to the corrected text in one test and to the uncorrected one in the
  // other. So no pattern may name "teh", "the city", "biten" or "bitten"; a pattern that did would
  // change nothing in one of the two texts.
  const edits: [string, (text: string) => string][] = [
    [
      "deleted a sentence beside the corrected one",
      (all) => all.replace("The geese of Saltmarsh exist. ", ""),
    ],
    ["deleted the corrected sentence", (all) => all.replace(/ One of them.*/, "")],
    ["deleted the corrected paragraph", (all) => all.replace(/My thanks.*\n\n/, "")],
    ["moved the corrected paragraph", (all) => all.replace(/(My thanks.*\n\n)(The geese.*\n\n)/, "$2$1")],
    ["joined the paragraphs", (all) => all.replace("room.\n\nThe", "room. The")],
    ["split the paragraph", (all) => all.replace("exist. One", "exist.\n\nOne")],
    ["changed another word", (all) => all.replace("city", "town")],
  ];
  it.each(edits)("%s", async (_, change) => {
    await writeFile(at("a.md"), before);
    await chatWrites("a.md", after);
    await writeFile(at("a.md"), change(after));
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // The result must be the same as if the user had made their edit in the text from before the
    // corrections. For "deleted the corrected sentence", that means the sentence isn't brought
    // back with its old mistake.
    expect(await readFile(at("a.md"), "utf8")).toBe(change(before));
  });

  it.each(edits)("%s before the undo", async (_, change) => {
    await writeFile(at("a.md"), before);
    await chatWrites("a.md", after);
    await list();
    const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId });
    // Here the order is turned round: the user edits after the revert, and undoing the revert must
    // put the corrections into the text as it is now.
    await writeFile(at("a.md"), change(before));
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [deletedRow?.snapshotId ?? ""] });
    expect(await readFile(at("a.md"), "utf8")).toBe(change(after));
    // "Earlier versions" is where a user's version is kept if a change of theirs can't stay in the
    // text. Here everything fits together, so that folder must not appear.
    expect(await readdir(folder)).not.toContain("Earlier versions");
  });
});

it.each([
  ["a sentence", "cheap.", " We have soup."],
  ["a sentence at the end of a paragraph", "cooks.", " We have soup."],
  ["a paragraph", "cooks.", "\n\nWe have soup."],
  ["a paragraph right below a heading", "Food", "\n\nWe have soup."],
  ["the first item of a list", "are homemade:\n\n", "- Soup.\n"],
  ["a sentence and a paragraph at the end of a section", "Jam.", " We like it.\n\nWe have soup."],
  ["a paragraph at the end of another section", "swims.", "\n\nWe have soup."],
])(
  "puts sections back in their order, each with what the user has written in it: %s",
  async (_, place, added) => {
    const food = "Food\n\nBread is cheap. Nobody cooks.\n\nThese are homemade:\n\n- Cake.\n- Jam.\n\n";
    const music = "Music\n\nThere is a choir.\n\n";
    const sports = "Sports\n\nSome of us ride. Many run.\n\nTeams are rare.\n\nWhoever can swims.\n\n";
    // The numbers in the headings follow the order of the sections. So moving a section also
    // changes its heading and those of others, and a section can't be found again by its whole
    // heading.
    const text = (sections: string[]) =>
      [...sections, "End\n\nThat is all.\n"].map((section, index) => `## ${index + 1}. ${section}`).join("");
    // Makes the same two edits in any order of the sections: one at `place`, and "Bye." at the
    // end. `replace` changes the first match, so `place` has to stand just once in the text.
    const write = (before: string) => before.replace(place, place + added).replace("all.", "all. Bye.");
    // The chat puts both files in the order food, music, sports. For a.md this is the exact
    // reverse, while in b.md only the food section moves to the front.
    const files = { "a.md": text([sports, music, food]), "b.md": text([music, sports, food]) };
    const chats = text([food, music, sports]);
    for (const [name, before] of Object.entries(files)) {
      await writeFile(at(name), before);
      await chatWrites(name, chats);
      await writeFile(at(name), write(chats));
    }
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    for (const [name, before] of Object.entries(files))
      expect(await readFile(at(name), "utf8")).toBe(write(before));
  },
);

it("leaves rows of a table out that the user has deleted after the chat had corrected them", async () => {
  const [german, dutch] = ["brook;Bach;common;water", "marsh;Mrasch;rare;land"];
  const row = dutch.replace("Mrasch", "Marsch");
  await writeFile(at("words.csv"), `${german.replace("Bach", "Bahc")}\n${dutch}\n`);
  await chatWrites("words.csv", `${german}\n${row}\n`);
  await writeFile(at("words.csv"), `${german}\n`);
  await list();
  await fcs["fcs:revertAll"](CALLER, { chatId });
  // The first row gets its old misspelling back. The second has been corrected by the chat and
  // then deleted by the user, and undoing the correction must not bring the row back.
  expect(await readFile(at("words.csv"), "utf8")).toBe(`${german.replace("Bach", "Bahc")}\n`);
});

it.each([" Hurrah!", ""])(
  "leaves paragraphs that the user has added below the chat's, also if they have gone on in that: %j",
  async (more) => {
    const [before, below] = ["# Football\n\nWe won.\n", "\n## Thanks\n\nThe town helped.\n"];
    const written = `${before}\nWe are fourth now.\n`;
    await writeFile(at("a.md"), before);
    await chatWrites("a.md", written);
    await writeFile(at("a.md"), written.replace("now.", `now.${more}`) + below);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    // The result is the same in both cases. "Hurrah!" goes on in the chat's paragraph and leaves
    // with it, but the heading and the paragraph below are the user's own and stay.
    expect(await readFile(at("a.md"), "utf8")).toBe(before + below);
  },
);

describe("a revert brings a document's former text back whole and keeps the user's version, where they have written in", () => {
  const boots = ["## What to bring", "Bring rubber boots. It can be wet there."];
  const tasks = ["## Tasks", "1. Count the birds.\n2. Draw a plant."];
  const trains = "Night trains were common once. They were slow but cheap, and often full.";
  const costs = "Running them costs a lot. Beds take room. Staff work at night.";
  const german = "German is new. Come soon.";

  it.each([
    [
      "a section that the chat has translated and moved",
      [...boots, ...tasks],
      [
        "## Aufgaben",
        "1. Zähle die Vögel.\n2. Zeichne eine Pflanze.%",
        "## Was du brauchst",
        "Bring Stiefel mit.",
      ],
      "\n3. Mach ein Foto.",
    ],
    [
      "a paragraph that the chat has shortened",
      [trains, costs],
      ["Once, many towns had cheap night trains%.", "They cost a lot to run."],
      ", at least in theory",
    ],
    [
      "a list that the chat has put in another order",
      ["- screws", "- paint", "- glass"],
      ["- glass, 2%", "- paint, 1", "- screws, 3"],
      " or 3",
    ],
    [
      "a paragraph that the chat has added, with a sentence that stands elsewhere too",
      ["French is full. Ask us.", german],
      ["French is full. Ask us.", "Italian is new.% It is near.", `${german} It is hard.`],
      " Ask us.",
    ],
  ])("%s", async (_, before, after, mine) => {
    // The "%" in `after` marks where the user writes into the chat's text. The chat's version has
    // it removed, and the user's has `mine` in its place.
    const text = (paragraphs: string[]) => `Hello.\n\n${paragraphs.join("\n\n")}\n`;
    const users = `Mine.\n\n${text(after).replace("%", mine)}`;
    const told: string[] = [];
    start((notice) => told.push(notice));
    await writeFile(at("a.md"), text(before));
    await chatWrites("a.md", text(after).replace("%", ""));
    await writeFile(at("a.md"), users);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
    // "Mine." stands outside the chat's changes, so it stays in the file. What the user has
    // written at the "%" has no place in the former text, and is found in the kept version
    // instead.
    expect(await readFile(at("a.md"), "utf8")).toBe(`Mine.\n\n${text(before)}`);
    const [version] = await readdir(at("Earlier versions"));
    expect(await readFile(at(`Earlier versions/${version}`), "utf8")).toBe(users);
    // Exactly one notice is expected, and it names the kept file, so that the user can find their
    // words.
    expect(told).toEqual([expect.stringContaining(version)]);
    const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
    expect(await readFile(at("a.md"), "utf8")).toBe(users);
  });
});

it("keeps what the user has accepted when a revert takes back another change, in which they have written", async () => {
  const filePath = at("a.md");
  // The unchanged "So it is." between the paragraphs keeps the three changes apart, so they can be
  // decided one by one, as 0, 1 and 2.
  const text = (...lines: string[]) => `${lines.join("\n\nSo it is.\n\n")}\n`;
  const [first, second, third] = [
    "Night trains were common once.",
    "Most towns had one.",
    "They cost a lot.",
  ];
  const [fast, rewritten, cheap] = [
    "Fast ones are new.",
    "Today hardly anybody knows them.",
    "Nobody paid much.",
  ];
  await writeFile(filePath, text(first, second, third));
  await chatWrites("a.md", text(fast, rewritten, cheap));
  const mine = rewritten.replace("hardly anybody", "only my aunt");
  await writeFile(filePath, text(fast, mine, cheap));
  await list();
  // Accepts the first change and, with `completed` false, leaves the other two open. The revert
  // after it has to take back just those two: "Fast ones are new." stays, and the rewritten second
  // paragraph goes, although the user has written in it.
  const files = [{ filePath, decisions: { 0: true }, completed: false }];
  await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath });
  expect(await readFile(filePath, "utf8")).toBe(text(fast, second, third));
});

describe.each([
  ["the only change of a file", true],
  ["one of two changes", false],
])("reverting %s, in which the user has written", (_, isOnlyChange) => {
  // With two changes, the second is this added ending. It has no decision, so it must still be
  // there whether the first change is reverted or restored.
  const rest = isOnlyChange ? "" : "\nThe end.\n";
  const short = "Trains were cheap.\n\nThey had beds.\n";
  const before = short.replace("Trains", "Once, trains");
  const users = short.replace("Trains", "Night trains") + rest;

  // Reverts the first change or undoes that, in the way that fits the number of changes. With one
  // change it's the revert of the whole file and `fcs:undoReverts`. With two it's a decision, and
  // an empty map of decisions takes the revert back.
  const decide = async (filePath: string, isReverted: boolean) => {
    await list();
    const decisions: AcceptedMap = isReverted ? { 0: false } : {};
    if (!isOnlyChange) {
      const files = [{ filePath, decisions, completed: false }];
      await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
    } else if (isReverted) await fcs["fcs:revertFile"](CALLER, { chatId, filePath });
    else {
      const reverts = await fcs["fcs:reverts"](CALLER, { chatId });
      const snapshotIds = reverts.map(({ snapshotId }) => snapshotId);
      await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
    }
    return readFile(filePath, "utf8");
  };
  const write = async (name: string) => {
    await writeFile(at(name), before);
    await chatWrites(name, short + rest);
    await writeFile(at(name), users);
  };

  it("brings a document's former text back and keeps the user's version, until that is undone", async () => {
    const told: string[] = [];
    start((text) => told.push(text));
    await write("a.md");
    expect(await decide(at("a.md"), true)).toBe(before + rest);
    const [version] = await readdir(at("Earlier versions"));
    expect(await readFile(at(`Earlier versions/${version}`), "utf8")).toBe(users);
    expect(told).toEqual([expect.stringContaining(version)]);
    expect(await decide(at("a.md"), false)).toBe(users);
  });

  // The same texts in a file that isn't a document: no former text is put over the user's words,
  // and the file stays exactly as they left it.
  it("leaves any other file alone", async () => {
    await write("a.c");
    expect(await decide(at("a.c"), true)).toBe(users);
  });
});

it.each([
  ["has added", "A\nmine\nB\nc\nD\n"],
  ["has changed", "A\nB, and mine\nc\nD\n"],
])("removes in no way a line that the user %s among the chat's, and reverts the rest", async (_, users) => {
  const filePath = at("a.rst");
  await writeFile(filePath, "a\nb\nc\nd\n");
  await chatWrites("a.rst", "A\nB\nc\nD\n");
  await writeFile(filePath, users);
  const decide = async (decisions: AcceptedMap) => {
    await list();
    const files = [{ filePath, decisions, completed: false }];
    return fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
  };
  const left = { isMixed: true };
  // The chat's changes are a, b to A, B as number 0, and d to D as number 1. The user has written
  // within number 0, so each of the four ways to revert it is refused, also when number 1 is
  // accepted at the same time.
  expect(await decide({ 0: false })).toMatchObject([left]);
  expect(await decide({ 0: false, 1: true })).toMatchObject([left]);
  expect(await fcs["fcs:revertFile"](CALLER, { chatId, filePath })).toMatchObject(left);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([left]);
  // Number 1 has nothing of the user's in it, so it can go by itself. This also shows that the
  // refusals before have left the file untouched.
  expect(await decide({ 1: false })).toMatchObject([{ written: true }]);
  expect(await readFile(filePath, "utf8")).toBe(users.replace("D", "d"));

  // The user deletes the lines they had a part in. `losesOthersLines` counts a noted line at most
  // as often as it's in the file now, so nothing of theirs can be lost any more, and the revert
  // goes through.
  await writeFile(filePath, "A\nc\nd\n");
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath });
  expect(await readFile(filePath, "utf8")).toBe("a\nb\nc\nd\n");
});

it.each([
  ["a line", "A\nB, and mine\n"],
  ["a line, and added one", "A\nB, and mine\nC\nmine\n"],
  ["nothing but added a first line", "mine\nA\nB\nC\n"],
  ["something before the chat went on", "mine\nA\nB\nC\n", "mine\nA\nB\nC\nD\n"],
  ["something that the chat has made a list of", "A\nB\nC\nmine\n", "- A\n- B\n- C\n- mine\n"],
])(
  "moves a new file to the trash in which the user has changed %s, and puts it back",
  async (_, users, last = users) => {
    // The trash is looked for under `XDG_DATA_HOME`. This puts it in the test's folder, so the
    // test can read it and the real trash isn't filled. `onTestFinished` resets the variable even
    // if the test fails.
    vi.stubEnv("XDG_DATA_HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    const filePath = at("new/a.txt");
    await changes.writeForChat({ chatId, filePath, content: "A\nB\nC\n" }, () =>
      writeProjectFile(filePath, "A\nB\nC\n"),
    );
    await writeFile(filePath, users);
    await list();
    // In two of the cases the chat writes once more after the user. That write must not make the
    // user's lines look like the chat's whole work, or lose them: the trash has to hold this last
    // text in full.
    if (last !== users) await chatWrites("new/a.txt", last);
    await fcs["fcs:revertFile"](CALLER, { chatId, filePath });
    // The folder that held just this file has to go too. So the undo must make it again before it
    // can put the file back.
    await expect(stat(at("new"))).rejects.toThrow("ENOENT");
    expect(await readFile(at("home/Trash/files/a.txt"), "utf8")).toBe(last);
    const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
    expect(await readFile(filePath, "utf8")).toBe(last);
  },
);

it.each([
  ["", "Abel\nBrandt\nEngel\nHaas\nVogt, Bonn\n"],
  [", and written in", "Abel\nBrandt\nEngel\nHaas, mine\nVogt, Bonn\n"],
])("leaves a list in the order that the user has given it%s", async (_, users) => {
  const before = "Vogt\nHaas\nBrandt\nEngel\nAbel\n";
  await writeFile(at("a.rst"), before);
  await chatWrites("a.rst", before.replace("Vogt", "Vogt, Bonn"));
  await writeFile(at("a.rst"), users);
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
  // The chat's one change is ", Bonn". The user's sorting has moved that line from the first place
  // to the last, so the revert must find it by its text. Putting the old line back at its old
  // place would break the user's order or give the entry twice.
  expect(await readFile(at("a.rst"), "utf8")).toBe(users.replace("Vogt, Bonn", "Vogt"));
});

it.each([
  [
    "a list that the reply has rewritten",
    "a.rst",
    "- screws\n- paint\n- glass\n",
    "# Soon\n- glass, 2\n- paint, 1%\n- screws, 3\n",
  ],
  ["code", "a.ts", "a\n\nb\n\nc\n\nd\n", "a1%\n\nb\n\nc\n\nd1\n"],
  ["a new function", "a.ts", "a\n", "a\nf {\n  b%\n  c\n}\n", "\n  mine"],
  [
    "a list's new entry and the comma before it",
    "a.json",
    '{\n  "a": 0\n}\n',
    '{\n  "a": 0,%\n  "b": 1\n}\n',
    '\n  "mine": 2,',
  ],
])("leaves %s whole where the user has written in it", async (_, name, before, after, mine = ", mine") => {
  await writeFile(at(name), before);
  await chatWrites(name, after.replace("%", ""));
  // In the JSON case the user's entry stands right behind the comma that the chat has added.
  // Taking out the chat's comma and its entry "b" would leave "mine" without a comma before it and
  // with one too many behind it.
  const users = after.replace("%", mine);
  await writeFile(at(name), users);
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ isMixed: true }]);
  // Not even a change that the user hasn't touched is taken back here. In the case "code" they
  // have written in "a1", and "d1" stays as well, so the code isn't left half reverted.
  expect(await readFile(at(name), "utf8")).toBe(users);
});

describe("when a formatter has worked on what the chat has written", () => {
  const code = "import { a } from './a';\n\nexport const b = 1;\n";
  const chats = `import { a } from "./a"\n\nexport const b = 1;\nexport const c = x => a(x, "it's", { b: b })\n`;
  // The formatter gives the import its old quotes and semicolon again, so this change of the
  // chat's is gone. Its one line for `c` has become four, with new brackets, commas and
  // semicolons. All four still have to count as the chat's.
  const formatted = `${code}export const c = (x) =>\n  a(x, "it's", {\n    b: b,\n  });\n`;
  const mine = "export const mine = 'b';\n";
  const inWindows = (text: string) => text.replaceAll("\n", "\r\n");
  const python = "def f():\n    return 1\n";
  const indented = python.replace("    ", "\t");
  const sum = "total = a + b * c\n";

  it.each([
    ["quotes, semicolons, commas and line breaks", code, chats, formatted, code],
    [
      "lines between the user's",
      code,
      chats,
      `${formatted.replace(code, code + mine)}// Mine.\n`,
      `${code + mine}// Mine.\n`,
    ],
    ["Windows line ends", inWindows(code), inWindows(chats), formatted, inWindows(code)],
    [
      "brackets around what is returned",
      "f();\n",
      "f();\nfunction g() { return a && b }\n",
      "f();\nfunction g() {\n  return (\n    a &&\n    b\n  );\n}\n",
      "f();\n",
    ],
    [
      "blank lines, but no indentation elsewhere",
      python,
      `import os\n${python}`,
      `import os\n\n\n${indented}`,
      indented,
    ],
  ])("takes all back: %s", async (_, before, written, present, left) => {
    await writeFile(at("a.ts"), before);
    await chatWrites("a.ts", written);
    await writeFile(at("a.ts"), present);
    // `left` shows what still counts as somebody else's work. With Windows line ends, the
    // formatter's plain ones aren't taken for a change to every line, and the old ones come back.
    // In the Python case the blank lines below the chat's import go, but the tab in the user's own
    // function stays.
    expect(await list()).toMatchObject([{ baselineContent: left, currentContent: present }]);
    expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
    expect(await readFile(at("a.ts"), "utf8")).toBe(left);
  });

  it("deletes a new file without taking it for the user's", async () => {
    const told: string[] = [];
    start((text) => told.push(text));
    await chatWrites("a.ts", chats);
    await writeFile(at("a.ts"), formatted);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    await expect(stat(at("a.ts"))).rejects.toThrow("ENOENT");
    // No notice is expected: the reformatted text has nothing of the user's in it, so there is no
    // version of theirs to keep or to tell them about.
    expect(told).toEqual([]);
  });

  // These edits look like a formatter's but change what the code does. `(a + b) * c` isn't `a + b
  // * c`, "can not" has a space inside a string, and `a` without quotes is a name. So they count
  // as the user's work, and the file is left alone.
  it.each([
    ["a word", chats, formatted.replace("b: b", "b: 2")],
    ["the order of a calculation", sum, sum.replace("a + b", "(a + b)")],
    ["a space between words", 'say("can not")\n', "say('cannot');\n"],
    ["a string into a name", 'say("a")\n', "say(a);\n"],
  ])("leaves the file if the user has changed %s there", async (_, written, users) => {
    await writeFile(at("a.ts"), "f();\n");
    await chatWrites("a.ts", written);
    await writeFile(at("a.ts"), users);
    await list();
    expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([
      { reverted: false, isMixed: true },
    ]);
    expect(await readFile(at("a.ts"), "utf8")).toBe(users);
  });
});

it("brings back a new file of the chat that its command has deleted, if the user has written in it", async () => {
  const texts = { "draft.ts": "A\nB\n", "ours.ts": "A\nmine\nB\n", "ours.bin": "A, mine\0" };
  for (const [name, text] of Object.entries(texts)) {
    // Removes the user's part to get what the chat has written. In draft.ts there is none, so the
    // chat's text is the whole file.
    await chatWrites(name, text.replace(/,? ?mine\n?/, ""));
    await writeFile(at(name), text);
  }
  await changes.beginCommand(chatId);
  const deleted = Object.entries(texts).map(([name, text]) => ({
    filePath: at(name),
    before: Buffer.from(text),
  }));
  for (const { filePath } of deleted) await rm(filePath);
  // The files are gone by now, so their content from before the command is handed over. This has
  // to come before `checkAfterCommand`, which takes what isn't noted yet for a change of unknown
  // origin.
  await changes.noteCommandWrites(chatId, deleted);
  await changes.checkAfterCommand(chatId);
  // draft.ts was made and deleted by the chat, so there is nothing left to review. In the other
  // two the deletion has removed words of the user's, so they're listed, and the revert brings
  // them back whole, with the chat's lines too.
  expect((await list()).map(({ filePath }) => basename(filePath)).sort()).toEqual(["ours.bin", "ours.ts"]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  for (const name of ["ours.ts", "ours.bin"] as const)
    expect(await readFile(at(name), "utf8")).toBe(texts[name]);
});

it("reverts all that the chat has written, also lines that the user has changed or deleted and then restored", async () => {
  const filePath = at("a.txt");
  await writeFile(filePath, "1\n2\n3\n4\n5\n");
  const text = "one\n2\n3\nmine\n4\n5\nsix\n";
  await chatWrites("a.txt", text.replace("mine\n", ""));
  // The user changes "one" and restores it, then deletes "six" and restores it. A restored line
  // must count as the chat's again, not as the user's. This needs the chat's text from before the
  // first foreign change, as the last written text has lost the line in between.
  for (const users of [text, text.replace("one", "eins"), text, text.replace("six\n", ""), text]) {
    await writeFile(filePath, users);
    await list();
  }
  expect(await fcs["fcs:revertFile"](CALLER, { chatId, filePath })).toMatchObject({ reverted: true });
  expect(await readFile(filePath, "utf8")).toBe("1\n2\n3\nmine\n4\n5\n");
});

it("takes a file that is just being saved by another editor for nobody's text", async () => {
  await writeFile(at("a.txt"), "one\ntwo\n");
  await chatWrites("a.txt", "one\n2\n");
  await writeFile(at("a.txt"), "");
  // Not awaited yet, since the other editor has to finish its save while the list is being made.
  // The file is empty at first and gets its text after 50 ms. That is within the 200 ms of
  // `SAVE_MS`, after which `moveToBaseline` looks again at a file that was just changed.
  const listed = list();
  setTimeout(() => writeFile(at("a.txt"), "one\n2\nmine\n"), 50);
  await listed;
  expect(await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true })).toMatchObject([{ reverted: true }]);
  // If the empty file had been taken for the user's version, the chat's change would count as
  // gone. Instead 2 becomes "two" again, and "mine" stays.
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\ntwo\nmine\n");
});
