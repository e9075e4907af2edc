/*
 * Runs commands of agents against real files in a temporary project and checks which versions of
 * the user's documents are kept, what the model and the user are told, and what a review can take
 * back. Nothing executes the command texts: a test begins a command with a text, plays the command
 * and the user by writing, moving or deleting files itself, and then calls the function that
 * `beginCommand` returned. The order of these steps decides what counts as there before, during or
 * after the command. The helpers share `folder`, `documents`, `fileChanges` and the clock `time`,
 * and all but the clock are set up anew for each test.
 */
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rename, rm, truncate, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { lastReplyOf } from "../../../contract";
import { threadsInPlace } from "../../../tests/support/threadsInPlace";
import { createFileChanges, type FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { revertAll, revertFile } from "../../fileChanges/revertFile";
import { listContext } from "../../studio/listContext";
import { Windows } from "../../windows/windows";
import { openCommandChanges } from "./commandChanges";

const CHAT = "chat";

/**
 * One mock serves as the `reportDamage` of `fileChanges` and as the second argument of
 * `openCommandChanges`, so a check that the user was told once, or not at all, covers both.
 */
const tellUser = vi.fn();
let folder: string;
let documents: string;
let fileChanges: FileChanges;
/**
 * The modification time that `put` gave last. It isn't reset between tests, so it runs further and
 * further ahead of the real clock.
 */
let time = Date.now();

beforeEach(async () => {
  tellUser.mockReset();
  folder = await mkdtemp(join(tmpdir(), "documents-"));
  documents = join(folder, ".vantre", "artifacts");
  await mkdir(documents, { recursive: true });
  fileChanges = createFileChanges({
    dataDir: join(folder, ".vantre", "data"),
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: tellUser,
  });
  // Registered after the folder exists, so it's removed even if the test fails. The retries help
  // where a file is still in use for a moment, as can happen on Windows.
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
});

/**
 * Each call makes a new instance over the same `.vantre` folder. A second call within a test
 * therefore stands for a restart: what it knows of earlier commands has to come from outside the
 * first instance. `fileChanges` stays the same, though.
 */
const open = () => openCommandChanges(join(folder, ".vantre"), tellUser, fileChanges, threadsInPlace);
/**
 * Writes a file for whoever the test has in mind, the user or a command. Called outside a command
 * it stands for the user. The name is relative to `documents`, and its folder must exist.
 */
async function put(name: string, text: string | Buffer): Promise<void> {
  await writeFile(join(documents, name), text);
  // Moves the file's time on by a minute with each call. Two writes of equally long texts within
  // the same millisecond would otherwise be hard to tell apart by size and time.
  time += 60_000;
  await utimes(join(documents, name), new Date(time), new Date(time));
}
/** Returns the texts of the kept versions by their names. */
async function readVersions(place = documents): Promise<Record<string, string>> {
  const kept = join(place, "Earlier versions");
  // The names start with the document's name, followed by date and time. Sorted, they go by
  // document first and by age second, and the tests rely on this when they compare lists of texts.
  // Without the folder the result is an empty object.
  const names = existsSync(kept) ? (await readdir(kept)).sort() : [];
  const texts = await Promise.all(names.map((name) => readFile(join(kept, name), "utf8")));
  return Object.fromEntries(names.map((name, index) => [name, texts[index]]));
}
/**
 * Plays a whole command that writes the given files, and returns what the model is told at its
 * end, which is an empty string if there's nothing to tell.
 */
async function run(
  made: Awaited<ReturnType<typeof open>>,
  texts: Record<string, string | Buffer>,
  chatId = CHAT,
): Promise<string> {
  // The file names, joined by commas, serve as the command's text, for example "letter.docx,saved
  // as.docx". So a command played by `run` names each file that it writes, which matters since
  // other tests show that unnamed files are treated differently.
  const end = await made.beginCommand({ id: "project", folder }, Object.keys(texts).join(), chatId);
  // One after another, because `put` advances the shared `time`.
  for (const [name, text] of Object.entries(texts)) await put(name, text);
  return end();
}

/** Writes a file as the agent's tools do. */
const writeWithTool = (name: string, text: string) =>
  fileChanges.writeForChat({ chatId: CHAT, filePath: join(documents, name), content: text }, () =>
    put(name, text),
  );

// Goes through both ways in which a text becomes the user's: "corrected" replaces what a command
// had made, and "styled" was never a command's. The second document is also moved by a command
// before the restart, so its origin has to be remembered under the new name.
it("keeps what the user has written or corrected when a command overwrites it, also after a restart", async () => {
  const first = await open();
  expect(await run(first, { "letter.docx": "one" })).toBe("");
  await put("letter.docx", "corrected");
  await put("saved.docx", "styled");
  const end = await first.beginCommand({ id: "project", folder }, "mv saved.docx");
  await rename(join(documents, "saved.docx"), join(documents, "saved as.docx"));
  expect(await end()).toBe("");
  const told = await run(await open(), { "letter.docx": "two", "saved as.docx": "three" });
  const versions = await readVersions();
  // In this order because "letter …" sorts before "saved as …".
  expect(Object.values(versions)).toEqual(["corrected", "styled"]);
  const { madeHere } = await listContext(folder, join(folder, "chats"));
  expect(madeHere.map(({ name }) => name).sort()).toEqual(["letter.docx", "saved as.docx"]);
  for (const name of Object.keys(versions)) {
    expect(name).toMatch(/\d{4}-\d\d-\d\d \d\d\.\d\d\.\d\d\.docx$/);
    expect(told).toContain(name);
  }
  // Two documents were overwritten by one command, but the user gets a single message that counts
  // them.
  expect(tellUser).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^2 files .*Earlier versions/),
    undefined,
    expect.stringContaining(join(documents, "Earlier versions")),
  );
});

// The tool's edit touches the last line, the user's correction the first. Whichever way the edit
// is decided, the text still holds "MINE" and so has to be kept before the command replaces it.
it.each(["kept", "rejected"])(
  "keeps the user's correction when a command overwrites it after a tool's edit that was %s",
  async (decided) => {
    const made = await open();
    await run(made, { "marks.csv": "1;2\n3;4\n5;6\n" }, "earlier chat");
    await put("marks.csv", "1;MINE\n3;4\n5;6\n");
    await writeWithTool("marks.csv", "1;MINE\n3;4\n5;7\n");
    if (decided === "rejected")
      await fileChanges.decide(CHAT, (chat) => revertFile(chat, join(documents, "marks.csv")));
    // The tool has turned 5;6 into 5;7. Rejecting takes that back, so the kept version ends in
    // 5;6, and otherwise in 5;7.
    const before = `1;MINE\n3;4\n5;${decided === "rejected" ? 6 : 7}\n`;
    expect(await run(made, { "marks.csv": "1;2\n" })).toContain("Earlier versions/marks");
    expect(Object.values(await readVersions())).toEqual([before]);
    expect(tellUser.mock.calls.map(([text]) => text)).toEqual([
      expect.stringMatching(/^marks\.csv was changed\./),
    ]);
  },
);

// "Dear Ada, with love" exists neither when the command begins nor when it ends, so comparing
// these two states can't find it. It has to be noticed while the command runs.
it("keeps what the user saves in an office program if the running command then writes over it", async () => {
  const made = await open();
  // Waits in real time, with nothing else going on, so that each text lies on the disk for a while
  // before the next one replaces it. Fake timers wouldn't give the file system this time.
  const look = () => new Promise((resolve) => setTimeout(resolve, 1500));
  await put("letter.docx", "Dear Ada");
  const end = await made.beginCommand({ id: "project", folder }, "python3 letter.py", CHAT);
  await put("letter.docx", "Dear Ada, with love");
  await look();
  await put("letter.docx", "Dear Ben");
  await look();
  expect(await end()).toContain("Saved while this command ran");
  expect(Object.values(await readVersions())).toContain("Dear Ada, with love");
  // This is what the document holds at the end. It's still in its place, so a copy would be of no
  // use.
  expect(Object.values(await readVersions())).not.toContain("Dear Ben");
});

// The command's text has "docx" in it, but neither of the two names. The letters must still pass
// for its work, or the second run would keep copies of them and tell the model.
it("takes letters for the work of a slow script that makes one after another", async () => {
  const made = await open();
  const end = await made.beginCommand({ id: "project", folder }, "python3 letters.py --as docx", CHAT);
  const letters = { "to Ada.docx": "PK\0Dear", "to Ben.docx": "PK\0Dear" };
  for (const [name, text] of Object.entries(letters)) await put(name, text);
  // Lets ten seconds pass by the wall clock before the command ends, without waiting. Since `Date`
  // alone is faked, timers and `performance.now()` go on as usual.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(await end()).toBe("");
  expect(await run(made, { "to Ada.docx": "PK\0", "to Ben.docx": "PK\0" })).toBe("");
});

// Each letter stands for a case. Ada's was corrected and is deleted, so it's kept. Ben's was
// corrected too, but lives on under another name. Cleo's is as a command made it, so nobody's work
// is lost with it.
it("keeps what the user has corrected in a document that a command deletes, but not what it only moves", async () => {
  const made = await open();
  await run(made, { "to Ada.docx": "one", "to Ben.docx": "one", "to Cleo.docx": "one" });
  await put("to Ada.docx", "corrected");
  await put("to Ben.docx", "corrected too");
  const end = await made.beginCommand({ id: "project", folder }, "rm to*.docx", CHAT);
  await rename(join(documents, "to Ben.docx"), join(documents, "Ben.docx"));
  for (const name of ["to Ada.docx", "to Cleo.docx"]) await rm(join(documents, name));
  expect(await end()).toContain("Earlier versions/to Ada");
  expect(Object.values(await readVersions())).toEqual(["corrected"]);
  expect(tellUser.mock.calls.map(([text]) => text)).toEqual([
    expect.stringMatching(/^to Ada\.docx was deleted\./),
  ]);
});

// The expected texts are those in the "Earlier versions" folder beside the renamed document. If
// the rename was noticed, the older version "corrected" has come along to the new folder. After a
// rename by another program just the version from before the last command is there.
it.each([
  ["by a command", ["corrected", "two"]],
  ["in Vantre", ["corrected", "two"]],
  ["in another program", ["two"]],
])("goes on keeping the versions of a document that was renamed %s", async (by, expected) => {
  const made = await open();
  await run(made, { "letter.docx": "one" });
  await put("letter.docx", "corrected");
  await run(made, { "letter.docx": "two" });
  const [from, to] = ["letter.docx", "Letters/to Ada.docx"].map((name) => join(documents, name));
  // Made before the command begins, so that the rename is the one thing that happens during it.
  await mkdir(dirname(to));
  const command = "cd .vantre/artifacts && mv letter.docx 'Letters/to Ada.docx'";
  // False in two of the three cases, in which the rename happens while no command runs.
  const end = by === "by a command" && (await made.beginCommand({ id: "project", folder }, command, CHAT));
  await rename(from, to);
  if (end) expect(await end()).toBe("");
  // Called after the file has been moved on the disk, since it reports a rename and doesn't
  // perform it.
  if (by === "in Vantre") await fileChanges.followRename(from, to);
  expect(await run(made, { "Letters/to Ada.docx": "three" })).toContain("Earlier versions/to Ada");
  expect(Object.values(await readVersions(dirname(to)))).toEqual(expected);
});

it.each([
  ["moved", "mv letter.docx 'to Ada.docx'"],
  ["changed", "python3 shorten.py letter.docx"],
])("tells the model if the user still has a document open that a command has %s", async (done, command) => {
  const made = await open();
  await put("letter.docx", "Dear Ada");
  // Microsoft Office puts such a file beside a document for as long as it's open. Here it's there
  // before the command begins, so it's the user who has the document open.
  await put("~$letter.docx", "Ada");
  const end = await made.beginCommand({ id: "project", folder }, command, CHAT);
  if (done === "moved") await rename(join(documents, "letter.docx"), join(documents, "to Ada.docx"));
  else await writeFile(join(documents, "letter.docx"), "Ada");
  // The command has made this one and opened it for the user.
  for (const name of ["plan.docx", "~$plan.docx"]) await put(name, "Ada");
  // The words around the name leave no room for a second document. If plan.docx were listed as
  // well, the text wouldn't match.
  expect(await end()).toContain('still has ".vantre/artifacts/letter.docx" open in another program');
});

it("takes nothing that agents have written for the user's work", async () => {
  await put("of last year.docx", "old");
  // Starts the clock anew close to the present, so that the following files aren't dated far ahead
  // because of earlier tests.
  time = Date.now() + 1000;
  // Dates the document to 1970, long before anything else here. It's overwritten below without a
  // copy, unlike a document with a recent date that is there before the first command, such as
  // "\0mine" in a later test.
  await utimes(join(documents, "of last year.docx"), new Date(0), new Date(0));
  const made = await open();
  for (const text of ["one", "two", "three"]) expect(await run(made, { "letter.docx": text })).toBe("");
  await put("~$letter.docx", "Ada");
  await writeWithTool("page.html", "written by a tool");
  // Renamed while no command runs. The next command overwrites it under its new name, and it still
  // has to be known as an agent's work.
  await rename(join(documents, "letter.docx"), join(documents, "renamed.docx"));
  expect(await run(made, { "renamed.docx": "", "page.html": "", "of last year.docx": "" })).toBe("");
  expect(tellUser).not.toHaveBeenCalled();
});

// A document from another chat isn't the user's own work, so the model hears of the kept version,
// but the user doesn't. Once the other chat has written the document itself, it can overwrite it
// without a further copy.
it("keeps what another chat has made under the same name, without troubling the user", async () => {
  expect(await run(await open(), { "invitation.docx": "to parents" })).toBe("");
  const made = await open();
  const told = await run(made, { "invitation.docx": "to my birthday" }, "other chat");
  const [[version, text]] = Object.entries(await readVersions());
  expect(text).toBe("to parents");
  expect(told).toContain(`Another chat had made`);
  expect(told).toContain(version);
  expect(await run(made, { "invitation.docx": "to my birthday party" }, "other chat")).toBe("");
  expect(tellUser).not.toHaveBeenCalled();
});

it("puts what a command has changed under review, so that a replaced reply can be taken back", async () => {
  const made = await open();
  // The zero byte makes the content binary, and "PK" is how zip files begin, which .docx files
  // are.
  const binary = (text: string) => Buffer.from(`PK\0${text}`);
  // Goes through a reply in the order that the review needs: the reply begins, and then each
  // command is enclosed by `beginCommand` and `checkAfterCommand`.
  const runInReply = async (...letters: string[]) => {
    fileChanges.beginReply(CHAT);
    for (const text of letters) {
      await fileChanges.beginCommand(CHAT);
      expect(await run(made, { "letter.docx": binary(text) })).toBe("");
      await fileChanges.checkAfterCommand(CHAT);
    }
  };
  // Reverts just the last reply, not the whole chat. After "long" in one reply and then "short"
  // and "shorter" in the next, it leads back to "long", past both later commands.
  const takeBack = () => fileChanges.decide(lastReplyOf(CHAT), (chat) => revertAll(chat, true), true);
  const letter = () => readFile(join(documents, "letter.docx"));

  await put("untouched.docx", "");
  await runInReply("long");
  await runInReply("short", "shorter");
  expect(await takeBack()).toMatchObject([{ reverted: true, filePath: join(documents, "letter.docx") }]);
  expect(await letter()).toEqual(binary("long"));
  await runInReply("other");
  await takeBack();
  expect(await letter()).toEqual(binary("long"));
  // There's no "Earlier versions" here: taking back what commands alone have written leaves no
  // copies behind.
  expect(await readdir(documents)).toEqual(["letter.docx", "untouched.docx"]);

  await runInReply("short");
  // Now the user works on the result before the reply is taken back. The revert still restores
  // "long", but it destroys a text of the user, so this one is kept and the user is told where.
  await put("letter.docx", binary("short, corrected"));
  await fileChanges.review(lastReplyOf(CHAT), listChanges);
  expect(await takeBack()).toMatchObject([{ reverted: true }]);
  expect(await letter()).toEqual(binary("long"));
  const [[version, text]] = Object.entries(await readVersions());
  expect(version).toMatch(/^letter \d{4}-/);
  expect(text).toBe("PK\0short, corrected");
  expect(tellUser).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining(version),
    join(documents, "letter.docx"),
    join(documents, "Earlier versions", version),
  );

  // This command begins before the other chat's and ends after it, so the letter changes while it
  // runs. The change must not be put under review for it as well.
  const other = await made.beginCommand({ id: "project", folder }, "", "other chat");
  // Once the user has worked on a document, its version from before each command is kept.
  expect(await run(made, { "letter.docx": binary("last") })).toMatch(/Earlier versions\/letter/);
  expect(await other()).toBe("");
  await fileChanges.review("other chat", async ({ snapshots }) => expect(snapshots.rows).toEqual([]));
});

// The user adds Ruth between two replies. Reverting the whole chat goes back to "PK\0Lena", from
// before both, so Ruth's entry would be gone if no copy were left.
it("keeps what the user has written between two replies when both are reverted", async () => {
  const made = await open();
  const runInReply = async (text: string) => {
    fileChanges.beginReply(CHAT);
    await fileChanges.beginCommand(CHAT);
    await run(made, { "members.xlsx": `PK\0${text}` });
    await fileChanges.checkAfterCommand(CHAT);
  };
  const revert = () => fileChanges.decide(CHAT, (chat) => revertFile(chat, join(documents, "members.xlsx")));
  const textOf = (name: string) => readFile(join(documents, name), "utf8");
  const textsOfVersions = async () => Object.values(await readVersions());
  await put("members.xlsx", "PK\0Lena");
  await runInReply("Lena, Paul");
  await put("members.xlsx", "PK\0Lena, Paul, Ruth");
  await runInReply("Lena, Paula, Ruth");
  await revert();
  expect(await textOf("members.xlsx")).toBe("PK\0Lena");
  // Checked with `toContain`, since the second command may have left a version of its own when it
  // overwrote the user's text.
  expect(await textsOfVersions()).toContain("PK\0Lena, Paula, Ruth");

  await runInReply("Lena, Paul");
  await put("members.xlsx", "PK\0Lena, Paul, Ruth");
  await fileChanges.review(lastReplyOf(CHAT), listChanges);
  // Takes back the last reply alone. What the user writes next, "PK\0Lena, Ada", is then the state
  // to which the chat's next change is reverted, not the "PK\0Lena" of the beginning.
  await fileChanges.decide(lastReplyOf(CHAT), (chat) => revertAll(chat), true);
  await put("members.xlsx", "PK\0Lena, Ada");
  await runInReply("Lena, Ida");
  // Forgets the messages of the steps before, so that the last check is about the final revert
  // alone.
  tellUser.mockReset();
  await revert();
  // Nothing is known to be lost here that the user has written.
  expect(await textOf("members.xlsx")).toBe("PK\0Lena, Ada");
  expect(tellUser).not.toHaveBeenCalled();
});

// The same protection for tools that replace a whole text. `writeOver` gets the write as a
// function, so it can look at the file before and after it.
it("keeps what the user has written in an agent's text when a tool writes it anew", async () => {
  const made = await open();
  const report = join(documents, "Report.md");
  const write = (text: string) =>
    made.madeDocuments.writeOver({ chatId: CHAT, filePath: report }, () => writeWithTool("Report.md", text));
  await write("May");
  await write("June");
  expect(await readVersions()).toEqual({});
  await put("Report.md", "June\nMrs Roth pays later");
  await write("July");
  await write("August");
  // One version, though four texts were written over: "May" and "July" were the agent's own, and
  // when "August" came, the user's text had already been kept.
  expect(Object.values(await readVersions())).toEqual(["June\nMrs Roth pays later"]);
  expect(tellUser).toHaveBeenCalledOnce();

  // The text came here with a chat that was moved.
  await put("Plan.md", "Songs\nbring chairs");
  const filePath = join(documents, "Plan.md");
  await made.madeDocuments.writeOver({ chatId: CHAT, filePath }, () => writeWithTool("Plan.md", "Songs"));
  expect(Object.values(await readVersions())).toContain("Songs\nbring chairs");
});

describe("documents that lie in the project's folder", () => {
  // `documents` lies two levels below the project's folder, so "../../status.md" from there is
  // status.md in the project itself. `run` uses the same relative name in the command's text.
  const inFolder = (name: string) => join("..", "..", name);

  it("knows in which agents' texts the user has written, also after another agent has written them anew", async () => {
    const made = await open();
    await mkdir(join(folder, ".git"));
    const holdsUnkept = () => made.madeDocuments.holdsUnkept(join(folder, "status.md"));
    await writeWithTool(inFolder("status.md"), "Monday");
    expect(await holdsUnkept()).toBe(false);
    await put(inFolder("status.md"), "Monday\nAsk Karin.");
    expect(await holdsUnkept()).toBe(true);
    await writeWithTool(inFolder("status.md"), "Tuesday\nAsk Karin.");
    // An agent wrote the file last, but the user's line "Ask Karin." is still in it and hasn't
    // been kept anywhere else. Who wrote last therefore can't decide this.
    expect(await holdsUnkept()).toBe(true);
  });

  it("keeps the user's version, and puts the change under review", async () => {
    await put(inFolder("Marks.xlsx"), "PK\0mine");
    const made = await open();
    const told = await run(made, { [inFolder("Marks.xlsx")]: "PK\0sorted" });
    // Versions are kept in the folder of the document itself, which here is the project's and not
    // `documents`.
    const [[version, text]] = Object.entries(await readVersions(folder));
    expect(text).toBe("PK\0mine");
    expect(told).toContain(`"Earlier versions/${version}"`);
    await fileChanges.decide(CHAT, (chat) => revertAll(chat));
    expect(await readFile(join(folder, "Marks.xlsx"), "utf8")).toBe("PK\0mine");
    // The command may only have read the table while the user sorted and saved it.
    expect(Object.values(await readVersions(folder))).toEqual(["PK\0mine", "PK\0sorted"]);
  });

  // Both commands change the second line and leave the user's "e" alone, so nothing that the user
  // wrote in between is lost.
  it("leaves no copies of a text to which the user has only added lines", async () => {
    const notes = inFolder("Notes.txt");
    await put(notes, "a\nb\nc\nd\n");
    const made = await open();
    await run(made, { [notes]: "a\nB\nc\nd\n" });
    await put(notes, "a\nB\nc\nd\ne\n");
    await fileChanges.beginCommand(CHAT);
    for (const text of ["a\nB2\nc\nd\ne\n", "a\nB3\nc\nd\ne\n"])
      expect(await run(made, { [notes]: text })).toBe("");
    expect(await readVersions(folder)).toEqual({});
  });

  it("leaves copies only of those texts of the user that no review brings back", async () => {
    const essay = inFolder("Essay.txt");
    await put(essay, "mine\n");
    const made = await open();
    await run(made, { [essay]: "mine\nspelt\n" });
    await put(essay, "mine\nspelt\nlonger\n");
    // The command replaces "longer", which is the user's, but reverting the other chat restores
    // the text in full, as is checked below. A copy would add nothing.
    expect(await run(made, { [essay]: "marked\n" }, "other chat")).toBe("");
    expect(await readVersions(folder)).toEqual({});
    expect(tellUser).not.toHaveBeenCalled();
    await fileChanges.decide("other chat", (chat) => revertAll(chat));
    expect(await readFile(join(folder, "Essay.txt"), "utf8")).toBe("mine\nspelt\nlonger\n");
    // No review knows what the user writes in place of a chat's changes.
    await put(essay, "mine\nspelt better\n");
    await fileChanges.beginCommand(CHAT);
    expect(await run(made, { [essay]: "anew\n" })).toContain("Earlier versions");
    expect(Object.values(await readVersions(folder))).toEqual(["mine\nspelt better\n"]);
  });

  // The two pages differ in their past. A command has made the poster before, so a correction to
  // it counts as work on a document. No command had made About.html when the build replaces it, so
  // it's taken for a program's output.
  it("keeps a web page that the user has corrected, but not those that a program builds", async () => {
    const made = await open();
    await run(made, { [inFolder("Poster.html")]: "made" });
    await put(inFolder("Poster.html"), "corrected");
    await run(made, { [inFolder("Poster.html")]: "made anew" });
    await put(inFolder("About.html"), "built by the user");
    const end = await made.beginCommand({ id: "project", folder }, "npm run build", CHAT);
    await put(inFolder("About.html"), "built");
    expect(await end()).toBe("");
    expect(Object.values(await readVersions(folder))).toEqual(["corrected"]);
  });

  it("never takes a part of many files for new ones", async () => {
    const made = await open();
    await mkdir(join(folder, "photos"));
    // Far more than `MOST_CHANGED` in changedFiles.ts, which is 300. If all 2000 were found
    // missing, `findChanges` would give the source "unknown" and set `isItsWork` to false for each
    // of them.
    await Promise.all(
      Array.from({ length: 2000 }, (_, index) => writeFile(join(folder, "photos", `${index}.jpg`), "")),
    );
    const end = await made.beginCommand({ id: "project", folder }, "rm -r photos", CHAT);
    await rm(join(folder, "photos"), { recursive: true });
    expect(await end()).toBe("");
    await fileChanges.review(CHAT, async ({ snapshots }) => expect(snapshots.rows).toEqual([]));
  });
});

it.each(["revert", "command"])(
  "keeps what the user has saved while a command ran that doesn't name the document, also after a %s",
  async (next) => {
    const made = await open();
    const letter = (text: string) => ({ "letter.docx": Buffer.from(`PK\0${text}`) });
    await run(made, letter("one"));
    await put("notes.docx", "earlier");
    // The script puts the name together, so "list.docx" stands nowhere in it, just "list" and
    // ".docx". This has to be enough to recognise the document as the script's.
    await writeFile(join(documents, "make.py"), 'for name in ["list"]: save(f"{name}.docx")');
    await fileChanges.beginCommand(CHAT);
    const command = "pip install x && cd .vantre/artifacts && python3 make.py";
    const end = await made.beginCommand({ id: "project", folder }, command, CHAT);
    // Three writes during the same command, each with another expected result: the list is the
    // script's, the letter is a correction of an agent's document, and the notes were the user's
    // before.
    await put("list.docx", "list");
    await put("letter.docx", letter("corrected")["letter.docx"]);
    await put("notes.docx", "later");
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
    onTestFinished(() => void vi.useRealTimers());
    const told = await end();
    await fileChanges.checkAfterCommand(CHAT);
    // The letter is mentioned because its new text may be the user's. It stays in place for now
    // and gets a copy when the next step, a revert or another command, replaces it.
    expect(told).toContain("letter.docx");
    expect(told).toMatch(/Earlier versions\/notes \d{4}-/);
    expect(told).not.toContain("list");
    expect(tellUser).not.toHaveBeenCalled();

    if (next === "revert") await fileChanges.decide(CHAT, (chat) => revertAll(chat));
    else await run(made, { ...letter("two"), "list.docx": "longer" });
    const versions = await readVersions();
    expect(Object.keys(versions)).toEqual([
      expect.stringMatching(/^letter/),
      expect.stringMatching(/^notes/),
    ]);
    // The notes' version holds the text from before the command, the letter's version the one
    // saved during it. There's none of the list, although the second case overwrites it.
    expect(Object.values(versions)).toEqual(["PK\0corrected", "earlier"]);
  },
);

it("brings back a deleted folder with the user's earlier versions in it", async () => {
  await put("letter.docx", "\0mine");
  const made = await open();
  await run(made, { "letter.docx": "\0by a script" });
  // Read before the deletion, since the folder with the versions lies in the one that is deleted.
  const before = await readVersions();
  const end = await made.beginCommand({ id: "project", folder }, "rm -r .vantre/artifacts", CHAT);
  await rm(documents, { recursive: true });
  await end();
  await fileChanges.decide(CHAT, (chat) => revertAll(chat, true));
  expect(await readVersions()).toEqual(before);
  // Makes sure that there was a version at all. Two empty results would be equal too.
  expect(Object.values(before)).toEqual(["\0mine"]);
});

// A rename replaces a file at its target without asking. January's minutes are lost when
// February's arrive, and February's when March's do, while March's remain in All. So the first two
// need copies, which go to the folders they came from.
it("keeps documents that a command has moved over one another", async () => {
  const months = ["January", "February", "March"];
  for (const month of months) {
    await mkdir(join(folder, month));
    await put(join("..", "..", month, "Minutes.docx"), `PK\0${month}`);
  }
  const command = "find January February March -name '*.docx' -exec mv {} All/ ';'";
  const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
  // Made during the command, so the target folder is unknown when it begins.
  await mkdir(join(folder, "All"));
  for (const month of months)
    await rename(join(folder, month, "Minutes.docx"), join(folder, "All", "Minutes.docx"));
  expect(await end()).toMatch(/(January|February)\/Earlier versions.*(January|February)\/Earlier versions/);
  expect(Object.values(await readVersions(join(folder, "January")))).toEqual(["PK\0January"]);
  expect(await readVersions(join(folder, "March"))).toEqual({});
});

// The same renames happen both times, and just the command's text differs. The first has `rm` in
// it, which `DELETES` in changedFiles.ts matches, so the loss of scans 7 and 8 is taken as
// intended. The second has no such word.
it("keeps scans that get the same new name one after another, but none that a command deletes", async () => {
  const scans = ["Scan 7.pdf", "Scan 8.pdf", "Scan 9.pdf"];
  const moveAll = async (command: string) => {
    for (const scan of scans) await put(join("..", "..", scan), `\0${scan}`);
    const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
    for (const scan of scans) await rename(join(folder, scan), join(folder, "Haas, Greta.pdf"));
    return end();
  };
  expect(await moveAll("rm 'Scan 7.pdf' 'Scan 8.pdf'; mv 'Scan 9.pdf' 'Haas, Greta.pdf'")).toBe("");
  // Clears the target, so that the second round starts without a file there.
  await rm(join(folder, "Haas, Greta.pdf"));
  expect(await moveAll("python3 -c 'for scan in scans: shutil.move(scan, name_of(scan))'")).toContain(
    "over one",
  );
  expect(Object.values(await readVersions(folder))).toEqual(["\0Scan 7.pdf", "\0Scan 8.pdf"]);
});

// The command gives no full name but a hint for four of the files: `*.png`, `docx`, the folder
// 'pages', and a name ending in '.md'. Nothing in it points to readme.txt, so this change is left
// alone as possibly the user's.
it("lets a slow command's changes to pictures, texts and letters be taken back", async () => {
  const files = {
    "lake.png": "\0PNG",
    "winter.md": "Snow",
    "Ada.docx": "\0Dear Ada",
    "pages/links": "dead",
    "readme.txt": "mine",
  };
  await mkdir(join(documents, "pages"));
  for (const [name, text] of Object.entries(files)) await put(name, text);
  const command =
    "for f in *.png; do shrink \"$f\"; done; convert --to docx; python3 -c \"clean('pages', season + '.md')\"";
  const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
  for (const name of Object.keys(files)) await put(name, "\0changed");
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
  onTestFinished(() => void vi.useRealTimers());
  await end();
  await fileChanges.decide(CHAT, (chat) => revertAll(chat, true));
  const texts = await Promise.all(Object.keys(files).map((name) => readFile(join(documents, name), "utf8")));
  expect(texts).toEqual(["\0PNG", "Snow", "\0Dear Ada", "dead", "\0changed"]);
});

it.each([
  ["sed -i s/a/b/ test/omap.js && npm test", ["omap.js"]],
  ["cd lib && npx eslint --fix ../test/omap.js && node ../test/omap.js", ["omap.js"]],
  ["python3 mend.py && npm run coverage", ["omap.js"]],
  ["for f in omap set; do npx prettier --write test/$f.js; done", ["map.js", "omap.js", "set.js"]],
  ["npx eslint --fix test/ && npm run coverage", ["map.js", "omap.js", "set.js"]],
])("leaves sources that the user saves during `%s`, unless it names them", async (command, takenBack) => {
  const names = ["map.js", "omap.js", "set.js"];
  const inTest = (name: string) => join("..", "..", "test", name);
  await mkdir(join(folder, "test"));
  // The sources mention one another and the folder. If names in them were followed as in a script,
  // set.js would be taken back in the rows that expect omap.js alone.
  for (const name of names) await put(inTest(name), 'require("../test"); import "./set.js"; new Map();');
  // The third row's command names just this script, and the script names omap.js. The bare word
  // "test" in its comment must not stand for the whole folder.
  await put(join("..", "..", "mend.py"), 'mend("test/omap.js") # a test');
  const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
  for (const name of names) await put(inTest(name), "changed");
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
  onTestFinished(() => void vi.useRealTimers());
  await end();
  await fileChanges.decide(CHAT, (chat) => revertAll(chat));
  const texts = await Promise.all(names.map((name) => readFile(join(folder, "test", name), "utf8")));
  // A file that no longer reads "changed" was taken back. In the first rows map.js isn't among
  // them, though "omap.js" ends in its name. `test/$f.js` and `test/` cover all three.
  expect(names.filter((_, index) => texts[index] !== "changed")).toEqual(takenBack);
});

it("takes what the user saves in an office program for theirs, though a slow command names the document", async () => {
  await put("letter.docx", "\0Dear Ada");
  const command = "soffice --convert-to pdf letter.docx";
  const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
  // LibreOffice makes such a lock file while a document is open. It's what tells the user's save
  // from the command's work here, as the command names the letter and would otherwise be credited
  // with it.
  await put(".~lock.letter.docx#", "");
  await writeFile(join(documents, "letter.docx"), "\0Dear Ada, with love");
  await put("letter.pdf", "\0PDF");
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 10_000 });
  onTestFinished(() => void vi.useRealTimers());
  await end();
  await fileChanges.decide(CHAT, (chat) => revertAll(chat, true));
  expect(await readFile(join(documents, "letter.docx"), "utf8")).toBe("\0Dear Ada, with love");
  // The PDF is new and fits the command, so the same revert deletes it.
  expect(existsSync(join(documents, "letter.pdf"))).toBe(false);
});

describe("documents elsewhere", () => {
  let home: string;
  beforeEach(async () => {
    // Must come before the variables are changed, because `tmpdir()` reads them.
    home = await mkdtemp(join(tmpdir(), "home-"));
    onTestFinished(() => rm(home, { recursive: true, maxRetries: 10 }));
    onTestFinished(() => void vi.unstubAllEnvs());
    // `os.homedir()` reads HOME on Linux and macOS, and USERPROFILE on Windows. Paths with `~`
    // thus lead to the test's folder and not to the real home.
    for (const name of ["HOME", "USERPROFILE"]) vi.stubEnv(name, home);
    // `home` itself lies in the system's temporary folder. With these values it no longer lies in
    // the one that `tmpdir()` returns.
    for (const name of ["TMPDIR", "TEMP"]) vi.stubEnv(name, join(home, "temporary"));
  });
  /** Returns what the model is told of a command that writes these files. */
  async function overwrite(paths: string[], command: string, script = ""): Promise<string> {
    // Written before the command begins, so that the script can be read for names at that point.
    await writeFile(join(documents, "make.py"), script);
    const end = await (await open()).beginCommand({ id: "project", folder }, command, CHAT);
    for (const path of paths) await writeFile(path, "PK\0by a script");
    return end();
  }

  // The script names the marks and the command names the list. Nothing names the folder Music, so
  // the plan in it is neither copied nor reverted, though it's overwritten too.
  it("guards those beside what a command or its script names", async () => {
    await mkdir(join(home, "Music"));
    const paths = ["Marks 3b.xlsx", "List.csv", "Music/Plan.docx"].map((name) => join(home, name));
    for (const path of paths) await writeFile(path, "PK\0mine");
    // Doubles the backslashes of Windows paths, which a shell would otherwise take for escapes.
    const command = `python3 .vantre/artifacts/make.py && echo x >>${paths[1].replaceAll("\\", "\\\\")}`;
    const told = await overwrite(paths, command, 'table = load(expanduser("~/Marks 3b.xlsx"))');
    // The list is a text that only the user has written, so the review is enough for it.
    expect(Object.keys(await readVersions(home))).toEqual([expect.stringMatching(/^Marks 3b /)]);
    // The path is compared as it looks within JSON, with forward slashes. `slice` cuts off the
    // closing quotation mark, since the name goes on with the date.
    expect(told).toContain(
      JSON.stringify(`${home.replaceAll("\\", "/")}/Earlier versions/Marks 3b`).slice(0, -1),
    );
    await fileChanges.decide(CHAT, (chat) => revertAll(chat));
    const texts = await Promise.all(paths.map((path) => readFile(path, "utf8")));
    expect(texts).toEqual(["PK\0mine", "PK\0mine", "PK\0by a script"]);
  });

  // No row has the full path of the folder. It's built from `~`, an earlier `cd`, an argument,
  // parts joined by `/`, an environment variable or a call for the desktop's folder.
  it.each([
    ["cp Ada.docx ~/Desktop/Letters/", ""],
    ["cd ~/Desktop && python3 $VANTRE_PROJECT/make.py Letters", ""],
    ["python3 .vantre/artifacts/make.py", 'save(Path.home() / "Desktop" / "Letters" / (who + ".docx"))'],
    ["python3 .vantre/artifacts/make.py", 'save(f"{os.environ["HOME"]}/Desktop/Letters/{who}.docx")'],
    [`powershell -c "$d = [Environment]::GetFolderPath('Desktop'); ./make.ps1 $d\\Letters"`, ""],
  ])("guards those in folders of which %s %s puts the path together", async (command, script) => {
    const letters = join(home, "Desktop", "Letters");
    await mkdir(letters, { recursive: true });
    await writeFile(join(letters, "Ada.docx"), "mine");
    // The user can have downloaded the second one, so no revert deletes it.
    const paths = ["Ada.docx", "Bill.pdf"].map((name) => join(letters, name));
    expect(await overwrite(paths, command, script)).toContain("Earlier versions/Ada");
    expect(Object.values(await readVersions(letters))).toEqual(["mine"]);
    await fileChanges.decide(CHAT, (chat) => revertAll(chat));
    expect(await Promise.all(paths.map((path) => readFile(path, "utf8")))).toEqual([
      "mine",
      "PK\0by a script",
    ]);
  });

  // Both documents are overwritten, but a copy needs the old content, and reading it would make a
  // cloud service download the file. That's accepted just for Ada.docx, which the command names.
  it.runIf(process.platform === "linux")(
    "downloads none from the cloud that the command doesn't name",
    async () => {
      const paths = ["Ada.docx", "Bill.docx"].map((name) => join(home, name));
      for (const path of paths) {
        await writeFile(path, "");
        // Like a file in the cloud, it now has a size, but no space on the disk.
        await truncate(path, 10_000);
      }
      await overwrite(paths, "cp Ada.docx ~/");
      expect(Object.keys(await readVersions(home))).toEqual([expect.stringMatching(/^Ada /)]);
    },
  );

  it.runIf(process.platform === "linux")("takes no address in a web page for a folder", async () => {
    // Uses the parent of `folder`, because `tmpdir()` now returns a folder in `home` that nobody
    // has made, and `mkdtemp` would fail there.
    const letters = await mkdtemp(join(dirname(folder), "letters-"));
    onTestFinished(() => rm(letters, { recursive: true, maxRetries: 10 }));
    const path = join(letters, "Ada.docx");
    await writeFile(path, "mine");
    // `letters` is absolute, so the slash in front makes it "//tmp/letters-…", the form of a web
    // address without its protocol.
    await overwrite([path], "python3 .vantre/artifacts/make.py", `page.add_fonts("/${letters}")`);
    expect(await readVersions(letters)).toEqual({});
  });

  // The `.git` folder makes Website a repository apart from the project. The file does change, but
  // the chat's review stays empty.
  it("leaves what a command fetches into another repository out of the review", async () => {
    const readme = join(home, "Website", "README.md");
    await mkdir(join(home, "Website", ".git"), { recursive: true });
    await writeFile(readme, "old");
    await overwrite([readme], "cd ~/Website && git pull");
    await fileChanges.review(CHAT, async ({ snapshots }) => expect(snapshots.rows).toEqual([]));
  });

  it("guards those in a project with too many files to watch them all", async () => {
    const letters = join(folder, "Letters");
    await mkdir(letters);
    // With Ada.docx that makes 1002 files in one folder. The pictures are there just for their
    // number, and the document among them must still get its copy.
    const names = Array.from({ length: 1001 }, (_, index) => `${index}.jpg`);
    await Promise.all([...names, "Ada.docx"].map((name) => writeFile(join(letters, name), "mine")));
    await overwrite([join(letters, "Ada.docx")], "python3 .vantre/artifacts/make.py", 'to("Letters", who)');
    expect(Object.values(await readVersions(letters))).toEqual(["mine"]);
  });
});
