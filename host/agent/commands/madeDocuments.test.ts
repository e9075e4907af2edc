/*
 * Checks against real files in a temporary folder when an overwritten document is kept as the
 * user's work, and how a command's writes are taken back through review. Writes made between the
 * start and the end of a command pass for the command's, while a `put` outside a command can stand
 * for the user's own save. A document's state is its date and size, so the helpers set the dates
 * themselves.
 */
import { mkdir, mkdtemp, readdir, readFile, rename, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { lastReplyOf } from "../../../contract";
import { threadsInPlace } from "../../../tests/support/threadsInPlace";
import { createFileChanges, type FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { revertAll } from "../../fileChanges/revertFile";
import { Windows } from "../../windows/windows";
import { openMadeDocuments } from "./madeDocuments";

const CHAT = "chat";

const tellUser = vi.fn();
let folder: string;
let documents: string;
let fileChanges: FileChanges;
let time = Date.now();

beforeEach(async () => {
  // The tests check that there was no call, or exactly one, so calls from an earlier test must not
  // count.
  tellUser.mockReset();
  folder = await mkdtemp(join(tmpdir(), "documents-"));
  documents = join(folder, ".vantre", "artifacts");
  await mkdir(documents, { recursive: true });
  fileChanges = createFileChanges({
    dataDir: join(folder, "data"),
    windows: new Windows(),
    threads: threadsInPlace,
    reportDamage: tellUser,
  });
  onTestFinished(() => rm(folder, { recursive: true }));
});

/**
 * The record of states lies in `folder`, so opening a second time in the same test reads what the
 * first has saved, as after a restart.
 */
const open = () => openMadeDocuments(folder, tellUser, fileChanges);
async function put(name: string, text: string | Buffer): Promise<void> {
  await writeFile(join(documents, name), text);
  // Each write is dated a minute after the one before. "one" and "two" both have 3 bytes, so only
  // the date tells their states apart.
  time += 60_000;
  await utimes(join(documents, name), new Date(time), new Date(time));
}
async function run(
  made: Awaited<ReturnType<typeof open>>,
  texts: Record<string, string | Buffer>,
): Promise<string> {
  const end = await made.beginCommand({ id: "project", folder }, CHAT);
  for (const [name, text] of Object.entries(texts)) await put(name, text);
  return end();
}

it("keeps what the user has written or corrected when a command overwrites it, also after a restart", async () => {
  const first = await open();
  expect(await run(first, { "letter.docx": "one" })).toBe("");
  await put("letter.docx", "corrected");
  await put("saved.docx", "styled");
  const end = await first.beginCommand({ id: "project", folder });
  // Renaming keeps date and size, so "styled" is still the state that no agent has left, now under
  // another name.
  await rename(join(documents, "saved.docx"), join(documents, "saved as.docx"));
  expect(await end()).toBe("");
  const told = await run(await open(), { "letter.docx": "two", "saved as.docx": "three" });
  const versions = (await readdir(documents)).filter((name) => /\d{4}-\d\d-\d\d \d\d\.\d\d\.\d\d/.test(name));
  // Sorted, the version of "letter" comes before that of "saved as", which gives the order
  // expected below.
  const texts = versions.sort().map((name) => readFile(join(documents, name), "utf8"));
  expect(await Promise.all(texts)).toEqual(["corrected", "styled"]);
  for (const name of versions) {
    expect(told).toContain(name);
    expect(tellUser).toHaveBeenCalledWith(expect.stringContaining(name));
  }
});

it("takes nothing that agents have written for the user's work", async () => {
  await put("of last year.docx", "old");
  time = Date.now() + 1000;
  // A date before the record began makes the document count as the agents', though no command is
  // known to have written it.
  await utimes(join(documents, "of last year.docx"), new Date(0), new Date(0));
  const made = await open();
  for (const text of ["one", "two", "three"]) expect(await run(made, { "letter.docx": text })).toBe("");
  await put("~$letter.docx", "Ada");
  await put("page.html", "written by a tool");
  void made.noteWrite(join(documents, "page.html"));
  await rename(join(documents, "letter.docx"), join(documents, "renamed.docx"));
  expect(await run(made, { "renamed.docx": "", "page.html": "", "of last year.docx": "" })).toBe("");
  expect(tellUser).not.toHaveBeenCalled();
});

it("puts what a command has changed under review, so that a replaced reply can be taken back", async () => {
  const made = await open();
  const binary = (text: string) => Buffer.from(`PK\0${text}`);
  // All the texts belong to one reply, each written by a command of its own, so taking back the
  // reply has to undo several commands at once.
  const runInReply = async (...letters: string[]) => {
    fileChanges.beginReply(CHAT);
    for (const text of letters) {
      await fileChanges.beginCommand(CHAT);
      expect(await run(made, { "letter.docx": binary(text) })).toBe("");
      await fileChanges.checkAfterCommand(CHAT);
    }
  };
  const takeBack = () => fileChanges.decide(lastReplyOf(CHAT), (chat) => revertAll(chat, true), true);
  const letter = () => readFile(join(documents, "letter.docx"));

  await put("untouched.docx", "");
  await runInReply("long");
  await runInReply("short", "shorter");
  // Both commands are undone together: the letter goes from "shorter" back to "long", not to
  // "short" in between.
  expect(await takeBack()).toMatchObject([{ reverted: true, filePath: join(documents, "letter.docx") }]);
  expect(await letter()).toEqual(binary("long"));
  await runInReply("other");
  await takeBack();
  expect(await letter()).toEqual(binary("long"));
  expect(await readdir(documents)).toEqual(["letter.docx", "untouched.docx"]);

  await runInReply("short");
  // The user corrects the reply's letter, so taking the reply back must restore "long" and still
  // keep this text as a version.
  await put("letter.docx", binary("short, corrected"));
  await fileChanges.review(lastReplyOf(CHAT), listChanges);
  expect(await takeBack()).toMatchObject([{ reverted: true }]);
  expect(await letter()).toEqual(binary("long"));
  // In sorted order the version comes first, since the space after "letter" sorts before the dot
  // of "letter.docx".
  const [version] = await readdir(documents);
  expect(version).toMatch(/^letter \d{4}-/);
  expect(await readFile(join(documents, version))).toEqual(binary("short, corrected"));
  expect(tellUser).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(version));

  // This command spans the whole reply of the first chat, whose write must not show up as a change
  // of the other chat.
  const other = await made.beginCommand({ id: "project", folder }, "other chat");
  await runInReply("last");
  await other();
  await fileChanges.review("other chat", async ({ snapshots }) => expect(snapshots.rows).toEqual([]));
});
