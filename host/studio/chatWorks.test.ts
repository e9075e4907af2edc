import { mkdir, mkdtemp, readdir, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import { threadsInPlace } from "../../tests/support/threadsInPlace";
import { openCommandChanges } from "../agent/changes/commandChanges";
import type { OpenChats } from "../chats/openChats";
import { copyWorks } from "./chatWorks";

/**
 * Has just the parts that `copyWorks` reads: an answer of the model with one text. Words of the
 * user wouldn't count.
 */
const historyOf = (words: string) => {
  const reply = { type: "text", content: words };
  return { messages: [{ isUser: false, messageData: { responseContent: [reply] } }] };
};

it("has a moved script write its own document, and not the project's one of the same name", async () => {
  // The temporary folder can itself be a link, as on macOS, so its real path is used throughout.
  const root = await realpath(await mkdtemp(join(tmpdir(), "works-")));
  onTestFinished(() => rm(root, { recursive: true, maxRetries: 10, force: true }));
  const [loose, club] = ["loose", "club"].map((name) => join(root, name));
  const made = (folder: string, name = "") => join(folder, ".vantre", "artifacts", name);
  for (const folder of [loose, club]) {
    await mkdir(made(folder, ".temp"), { recursive: true });
    // Both projects have a document of this name, so the copy needs another one. Each contains its
    // own folder's path, which tells them apart.
    await writeFile(made(folder, "Costs.xlsx"), folder);
  }
  // A script can name its document by a relative path, by a full path, or by a folder written as
  // JSON, where Windows paths have doubled backslashes. The new name must replace the first two,
  // and the new folder the last two.
  const script = (folder: string, table: string) =>
    [
      `save(".vantre/artifacts/${table}")`,
      `save(r"${made(folder, table)}")`,
      `cd(${JSON.stringify(made(folder))})`,
    ].join("\n");
  await writeFile(made(loose, ".temp/costs.py"), script(loose, "Costs.xlsx"));
  // The byte 0xff can't occur in UTF-8, so this file must be copied unchanged although it contains
  // the document's name.
  const binary = Buffer.from("\xffCosts.xlsx", "latin1");
  await writeFile(made(loose, ".temp/logo.png"), binary);

  const chats = {
    history: async () => historyOf("Costs.xlsx, made by costs.py with logo.png"),
    projectFolder: ({ folder }: { folder: string }) => join(folder, ".vantre", "chats"),
  } as unknown as OpenChats;
  // No maker is known, so only the names in the history can lead to the files.
  const madeDocuments = { makersOf: async () => new Set<string>() };
  const move = { from: { id: "1", folder: loose }, to: { id: "2", folder: club }, chatIds: ["chat"] };
  const works = await copyWorks({ chats, madeDocuments }, move, true);

  expect(works.rename("Costs.xlsx")).toBe("Costs (2).xlsx");
  expect(await readFile(made(club, ".temp/costs.py"), "utf8")).toBe(script(club, "Costs (2).xlsx"));
  expect(await readFile(made(club, ".temp/logo.png"))).toEqual(binary);
  await works.undo();
  expect(await readdir(made(club))).toEqual([".temp", "Costs.xlsx"]);
});

it("moves documents whose names no chat mentions, as the user left them, with their earlier versions", async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), "works-")));
  onTestFinished(() => rm(root, { recursive: true, maxRetries: 10, force: true }));
  const [loose, club, dataDir] = ["loose", "club", "data"].map((name) => join(root, name));
  for (const folder of [join(loose, "7a"), join(loose, ".vantre", "chats"), club, dataDir])
    await mkdir(folder, { recursive: true });
  const project = { id: "1", folder: loose };
  const chats = {
    history: async () => historyOf("I have written the letters."),
    projectFolder: ({ folder }: { folder: string }) => join(folder, ".vantre", "chats"),
  } as unknown as OpenChats;
  const fileChanges = {
    followWrites: () => () => {},
    noteCommandWrites: async () => {},
    writeForUser: async () => {},
    review: async () => [] as never,
  };
  const open = () => openCommandChanges(dataDir, () => {}, fileChanges, threadsInPlace);
  const made = await open();
  const write = async (chatId: string, texts: Record<string, string>) => {
    // What is written before `end` is called counts as made by the command of this chat.
    const end = await made.beginCommand(project, "python3 letters.py", chatId);
    for (const [name, text] of Object.entries(texts)) await writeFile(join(loose, name), text);
    await end();
  };
  await write("chat", { "Ada.docx": "Dear Ada", "Ben Li.docx": "Dear Ben Li", "7a/Cleo.docx": "Dear Cleo" });
  // The chat writes over this correction next, so it is kept as an earlier version. The correction
  // of Ada.docx below is never written over by a chat, so that document has none.
  await writeFile(join(loose, "Ben Li.docx"), "Dear Ben, corrected");
  await write("chat", { "Ben Li.docx": "Dear Ben, again" });
  await writeFile(join(loose, "Ada.docx"), "Dear Ada, corrected");
  await write("chat", { "Tea.docx": "Tea" });
  await writeFile(join(loose, "Tea.docx"), "Tea, corrected");
  // Tea.docx now has two makers. It is copied, but its original and the earlier version must stay
  // too.
  await write("other", { "Tea.docx": "Tea for two" });
  const stored = () => readFile(join(dataDir, "made-documents.json"), "utf8");
  // The makers are read from this file when the changes are opened again below, so the last one
  // must have been stored.
  await vi.waitFor(async () => expect(await stored()).toContain(" other "));

  // Another chat that mentions a document keeps it. The moved chat itself is still being deleted, and a
  // search in a folder that disappears fails.
  const words = { "chat-other": "Ben Li.docx", "removed-1/chat-1": "Ada.docx" };
  for (const [name, text] of Object.entries(words)) {
    const folder = join(chats.projectFolder(project), name);
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, "history.jsonl"), text);
  }

  const move = { from: project, to: { id: "2", folder: club }, chatIds: ["chat"] };
  const works = await copyWorks({ chats, madeDocuments: (await open()).madeDocuments }, move, true);
  // The user goes on writing while the chat moves.
  const written = ["Ada.docx", "7a/Cleo.docx"];
  // These writes come after the copies were made. `finish` must copy both files again before it
  // deletes the originals, or the words would be lost.
  for (const name of written) await writeFile(join(loose, name), "My own words");
  await works.finish();
  // Lists only the names of files, from all subfolders. The time in the name of an earlier version
  // varies, so it becomes "(earlier)".
  const filesIn = async (folder: string) =>
    (await readdir(folder, { recursive: true, withFileTypes: true }))
      .flatMap((entry) => (entry.isFile() ? entry.name.replace(/ \d{4}-.*(?=\.)/, " (earlier)") : []))
      .sort();
  const ofBoth = ["Tea (earlier).docx", "Tea.docx"];
  expect(await filesIn(club)).toEqual([
    "Ada.docx",
    "Ben Li (earlier).docx",
    "Ben Li.docx",
    "Cleo.docx",
    ...ofBoth,
  ]);
  for (const name of written) expect(await readFile(join(club, name), "utf8")).toBe("My own words");
  expect(await readFile(join(club, "Tea.docx"), "utf8")).toBe("Tea for two");
  // Otherwise, the histories written above would be listed too.
  await rm(chats.projectFolder(project), { recursive: true });
  // Ben Li.docx stays because another chat mentions it, and Tea.docx because another chat made it
  // too. Their earlier versions stay with them.
  expect(await filesIn(loose)).toEqual(["Ben Li (earlier).docx", "Ben Li.docx", ...ofBoth]);
});
