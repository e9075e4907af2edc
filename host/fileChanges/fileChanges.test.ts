import {
  chmod,
  copyFile,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join, relative } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import {
  type AcceptedMap,
  type DeletedSnapshotRow,
  describeReview,
  hostText,
  lastReplyOf,
  type ReviewSnapshotEntry,
} from "../../contract";
import { runForChat } from "../../tests/support/chatCommands";
import { needsProgram } from "../../tests/support/programs";
import { GIT_ENV, shellIn } from "../../tests/support/repository";
import { threadsInPlace } from "../../tests/support/threadsInPlace";
import { unmovedProjects } from "../../tests/support/unmovedProjects";
import type { ChatFolder } from "../chats/chatFolder";
import { SideRecords } from "../chats/sideRecords/sideRecords";
import { writeProjectFile } from "../disk/writeFile";
import { commitOwnFiles } from "../sourceControl/commitOwnFiles";
import type { Project } from "../storage/knownProjects";
import { rename } from "../storage/rename";
import { createSeals } from "../storage/seals";
import { Windows } from "../windows/windows";
import { fileChangesChannels } from "./channels";
import type { CommandWrite } from "./chatWrite";
import { createFileChanges, type FileChanges } from "./fileChanges";
import { logOf } from "./repositories";

const CALLER = { windowId: "1", pageId: "p" };
const CHAT = "chat-a";
const chatId = CHAT;
let folder: string;
let changes: FileChanges;
let fcs: ReturnType<typeof fileChangesChannels>["requests"];
let events: string[];

function start(reportDamage: (text: string) => void = console.error): void {
  const windows = new Windows();
  const seen: string[] = [];
  events = seen;
  windows.broadcast = (channel, ...[event]) => {
    const { reason } = event as { reason?: string };
    seen.push(reason ? `${channel} ${reason}` : channel);
  };
  changes = createFileChanges({
    dataDir: join(folder, "data"),
    windows,
    threads: threadsInPlace,
    reportDamage,
    searched: { projects: () => [folder], studioRoot: at("studio") },
  });
  const chats = {
    folder: () => ({ path: join(folder, "chat") }) as ChatFolder,
    sideRecords: new SideRecords(),
    seal: ({ id }: Project) => createSeals()(id),
  };
  fcs = fileChangesChannels({ fileChanges: changes, chats, known: unmovedProjects, windows }).requests;
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vantre-changes-"));
  start();
});
// A watched review may be writing its list for a moment longer.
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

const at = (name: string) => join(folder, name);
const list = async () => (await fcs["fcs:list"](CALLER, { chatId })).entries;

/** Writes a file as the agent's tools do. Null deletes the file. */
async function chatWrites(
  name: string,
  content: string | Buffer | null,
  chatId = CHAT,
  callId?: string,
): Promise<void> {
  await changes.writeForChat({ chatId, filePath: at(name), content, callId }, () =>
    content === null ? rm(at(name)) : writeFile(at(name), content),
  );
}

const chatFails = (name: string, write = async () => {}) =>
  changes.writeForChat({ chatId, filePath: at(name), content: "whole\n" }, async () => {
    await write();
    throw new Error("disk full");
  });

it("takes a file back to its very bytes, and forth again", async () => {
  const before = Buffer.from([0xef, 0xbb, 0xbf, 0x63, 0x61, 0x66, 0xe9, 0x0d, 0x0a]);
  const after = Buffer.from([0x74, 0x68, 0xe9, 0x0d, 0x0a]);
  await writeFile(at("old.txt"), before);
  await chmod(at("old.txt"), 0o750);
  await chatWrites("old.txt", "first try");
  await chatWrites("old.txt", after);
  await chmod(at("old.txt"), 0o600);
  // The event "fcs:updated" is delayed, so its place among the others varies.
  const captured = events.filter((event) => event !== "fcs:updated");
  expect(captured.slice(0, 2)).toEqual(["fcs:captured currentChatWrite", "fcs:captured currentChatWrite"]);

  const reverted = await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("old.txt") });
  expect(reverted).toMatchObject({ reverted: true, previousOnDiskContent: "thé\r\n" });
  expect(await readFile(at("old.txt"))).toEqual(before);
  expect((await stat(at("old.txt"))).mode & 0o777).toBe(0o750);
  expect(await list()).toEqual([]);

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
  await chatWrites("a.c", "  int a;\nint c;\nint d;\n");
  await chatWrites("new.c", "x\ny\n");
  await chatWrites("gone.c", null);
  await chatWrites("same.c", "x");
  await chatWrites("same.c", null);
  expect(await list()).toMatchObject([
    { filePath: at("a.c"), added: 3, removed: 2, baselineExisted: true },
    { filePath: at("new.c"), added: 2, removed: 0, baselineExisted: false, baselineContent: "" },
    { filePath: at("gone.c"), removed: 1, currentContent: null },
  ]);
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
  await expect(stat(at("new.c"))).rejects.toThrow("ENOENT");
});

it("takes back the folders that were made for a file, unless others use them", async () => {
  await mkdir(at("src"));
  for (const name of ["src/a/b/c.txt", "src/a/b/d.txt", "src/a/e/f.txt", "src/d/e.txt"]) {
    await changes.writeForChat({ chatId, filePath: at(name), content: "x" }, async () => {
      await mkdir(dirname(at(name)), { recursive: true });
      await writeFile(at(name), "x");
    });
  }
  await writeFile(at("src/d/mine.txt"), "");
  await list();
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await readdir(at("src"), { recursive: true })).toEqual(["d", join("d", "mine.txt")]);
});

it("tells once what was taken back or put back, unless the chat has written it anew or nothing is left to tell", async () => {
  for (const name of ["kept", "undone", "rewritten"]) await chatWrites(name, "x\n");
  await list();
  const results = await fcs["fcs:revertAll"](CALLER, { chatId });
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
  const news = [{ filePath: at("kept"), isPutBack: false, isGone: true }];
  expect(await fcs["fcs:takeNews"](CALLER, turn)).toEqual(news);
  // Without `noteTold`, the next turn gets the same news, since the message of the first may not have been sent.
  expect(await fcs["fcs:takeNews"](CALLER, { ...turn, turnToken: "2" })).toEqual(news);
  await fcs["fcs:noteTold"](CALLER, { ...turn, turnToken: "2" });
  expect(await fcs["fcs:takeNews"](CALLER, turn)).toEqual([]);
});

it("tells what the review leaves of a file, and nothing when all is as the model knows it", async () => {
  const filePath = at("a.txt");
  await writeFile(filePath, "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\nthree\n");
  const newsAfter = async (...all: AcceptedMap[]) => {
    for (const decisions of all) {
      await list();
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
  expect(await newsAfter({}, { 1: false })).toEqual([]);
  expect(await newsAfter({ 0: false, 1: false })).toEqual([takenBack]);
  expect(await newsAfter({ 1: false })).toEqual([putBack, partly]);
  expect(await newsAfter({ 0: false, 1: false })).toEqual([takenBack]);
  expect(await newsAfter({})).toEqual([putBack]);
});

it("tells of a file whose every change was rejected also when all is reverted after that", async () => {
  await chatWrites("made.txt", "x\n");
  await list();
  const file = { chatId, filePath: at("made.txt") };
  await fcs["fcs:writeReviewMerged"](CALLER, { ...file, content: "", decisions: { 0: false } });
  const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId });
  const news = [{ filePath: at("made.txt"), isPutBack: false, isGone: true }];
  expect(await fcs["fcs:takeNews"](CALLER, { chatId, turnToken: "1" })).toEqual(news);
  const undone = { ...file, ...(deletedRow as DeletedSnapshotRow), previousOnDiskContent: null };
  await fcs["fcs:restoreSnapshot"](CALLER, undone);
  expect(await fcs["fcs:takeNews"](CALLER, { chatId, turnToken: "2" })).toEqual(news);
});

it("never writes over what somebody else changed", async () => {
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  await list();
  await writeFile(at("a.txt"), "mine\n");
  events.length = 0;
  const file = { chatId, filePath: at("a.txt") };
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
  for (const name of await readdir(stored)) if (name.endsWith(".baseline")) await rm(join(stored, name));
  const reason = expect.stringContaining("is gone");
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: false, reason }]);
});

it("takes back only what the chat wrote, with a change by hand between two of its own", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  await writeFile(at("a.txt"), "one\n2\n3\nmine\n");
  await chatWrites("a.txt", "one\n2\nthree\nmine\n");
  await writeFile(at("a.txt"), "top\none\n2\nthree\nmine\n");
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
  await changes.writeForUser(at("a.txt"), () => writeFile(at("a.txt"), "one\n2\n3\nmine\n"));
  await writeFile(at("b.txt"), "one\nby another editor, or by the command\n");
  await chatWrites("b.txt", "two\nby another editor, or by the command\n");
  await changes.checkAfterCommand(chatId);
  expect(await list()).toMatchObject([{ added: 1 }, { added: 2 }]);
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
  expect(answers).toMatchObject([{ reverted: true }, { isMixed: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n3\nmine\n");
});

it("takes back a file that the chat wrote by two names, and leaves the link", async () => {
  await writeFile(at("a.txt"), "1\n2\n");
  await symlink("a.txt", at("link.txt"));
  await chatWrites("link.txt", "one\n2\n");
  await chatWrites("a.txt", "one\ntwo\n");
  expect(await list()).toMatchObject([{ added: 2, removed: 2 }]);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("1\n2\n");
  expect((await lstat(at("link.txt"))).isSymbolicLink()).toBe(true);
});

it("keeps apart what several chats write into one file at once, also beside a command", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n5\n6\n7\n8\n9\n");
  const replaceLine = async (chat: string, line: string, by: string) => {
    const before = await readFile(at("a.txt"), "utf8");
    const content = before.replace(`${line}\n`, `${by}\n`);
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
  await changes.beginCommand("chat-b");
  await Promise.all([
    replaceLine(chatId, "1", "one"),
    replaceLine("chat-b", "4", "four"),
    replaceLine(chatId, "7", "seven"),
  ]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\n2\n3\nfour\n5\n6\nseven\n8\nnine\n");
  for (const [id, left] of [
    [chatId, "1\n2\n3\nfour\n5\n6\n7\n8\nnine\n"],
    ["chat-b", "1\n2\n3\n4\n5\n6\n7\n8\n9\n"],
  ]) {
    await fcs["fcs:list"](CALLER, { chatId: id });
    expect(await fcs["fcs:revertAll"](CALLER, { chatId: id, isUnseen: true })).toMatchObject([
      { reverted: true },
    ]);
    expect(await readFile(at("a.txt"), "utf8")).toBe(left);
    await changes.checkAfterCommand("chat-b");
  }
});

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
    await writeFile(at("a.txt"), text);
    expect(await list()).toEqual([]);
  }
  await writeFile(at("a.txt"), "one\n2\n");
  await writeFile(at("new.txt"), "x\n");
  await rm(at("gone.txt"));
  expect(await list()).toEqual(listed);
});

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
    expect(await list()).toMatchObject([{ added: 2, removed: 0 }]);
    await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
    expect(await readFile(at("a.txt"), "utf8")).toBe(`1\n\nmine\n${end}`);
  },
);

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

it("knows a change of the chat that a killed host had just written", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\n3\n");
  const killed = new Promise<void>((resolve) => {
    const content = "one\n2\nthree\n";
    void changes.writeForChat({ chatId, filePath: at("a.txt"), content }, async () => {
      await writeFile(at("a.txt"), content);
      resolve();
      await new Promise(() => {});
    });
  });
  await killed;
  start();
  expect(await list()).toMatchObject([{ baselineContent: "1\n2\n3\n", added: 2, removed: 2 }]);
});

it("takes nobody's work for that of a write which a killed host never made", async () => {
  await writeFile(at("a.txt"), "1\n");
  await new Promise<void>((begun) => {
    void changes.writeForChat({ chatId, filePath: at("a.txt"), content: "one\n" }, async () => {
      begun();
      await new Promise(() => {});
    });
  });
  start();
  expect(await list()).toEqual([]);
  await writeFile(at("a.txt"), "mine\n");
  expect(await list()).toEqual([]);
});

it("deletes a file that the chat has made if the user has only added empty lines", async () => {
  await chatWrites("a.txt", "1\n2\n");
  await writeFile(at("a.txt"), "1\n2\n\n");
  expect(await list()).toMatchObject([{ baselineExisted: false, currentContent: "1\n2\n\n" }]);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  await expect(stat(at("a.txt"))).rejects.toThrow("ENOENT");
});

it("takes for the user's what they save over the chat's change, also right beside it", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n4\n");
  await chatWrites("a.txt", "1\n2\nthree\n4\n");
  await chatWrites("a.txt", "one\ntwo\nthree\nfour\n");
  const mine = "1\n2\nmine\nthree\nvier\n";
  await changes.writeForUser(at("a.txt"), () => writeFile(at("a.txt"), mine), "1\n2\nthree\n4\n");
  expect(await list()).toMatchObject([{ baselineContent: "1\n2\nmine\n3\nvier\n", currentContent: mine }]);
});

it("tells the user's lines apart from those of the chat that they have changed as well, also after a stash", async () => {
  const [before, users] = ["1\n2\n3\n4\n5\n", "one\n2\nthree, and mine\n4\nmine\n"];
  await writeFile(at("a.txt"), before);
  await chatWrites("a.txt", "one\n2\nthree\n4\n5\n");
  for (const text of [users, before, users]) {
    await writeFile(at("a.txt"), text);
    const open = [{ baselineContent: "1\n2\n3\n4\nmine\n", added: 2, removed: 2 }];
    expect(await list()).toMatchObject(text === users ? open : []);
  }
});

it("takes back the last reply's changes to a text of the chat, and leaves the user's own words", async () => {
  const save = (text: string) => changes.writeForUser(at("a.md"), () => writeFile(at("a.md"), text));
  const edit = async (from: string, to: string) =>
    chatWrites("a.md", (await readFile(at("a.md"), "utf8")).replace(from, to));
  await chatWrites("a.md", "Courses begin in May.\n\nItalian is new.\n\nFrench is full.\n\nAsk us.\n");
  const first =
    "Courses begin in May. I wellcome you.\n\nItalian is new.\n\nFrench is full.\n\nMine.\n\nAsk us.\n";
  await save(first);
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
  await fcs["fcs:list"](CALLER, { chatId: reply });
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId: reply, isUnseen: true });
  expect(answers).toMatchObject([{ reverted: true, isMixed: true }]);
  expect(await readFile(at("a.md"), "utf8")).toBe(
    first
      .replace("new.", "new. Bring a friend.")
      .replace("Ask us.", "Ask us. Or write to Ms Hill.")
      .replace("Mine.", "My own."),
  );
});

it("reverts no paragraph to which the user has added a sentence, also if that stands elsewhere too", async () => {
  const text = (added: string, last: string) =>
    `French is full. Ask us.\n${added}\nGerman is new. Come soon. ${last}\n`;
  await writeFile(at("a.md"), text("", "It is easy."));
  await chatWrites("a.md", text("\nItalian is new. It is near.\n", "It is hard."));
  const mixed = "\nItalian is new. Ask us. It is near.\n";
  await writeFile(at("a.md"), text(mixed, "It is hard."));
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true, isMixed: true }]);
  expect(await readFile(at("a.md"), "utf8")).toBe(text(mixed, "It is easy."));
});

it("leaves what the user has written in a sentence, and behind it, when the chat's corrections there go", async () => {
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
    expect(await readFile(at("a.md"), "utf8")).toBe(change(before));
  });

  it.each(edits)("%s before the undo", async (_, change) => {
    await writeFile(at("a.md"), before);
    await chatWrites("a.md", after);
    await list();
    const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId });
    await writeFile(at("a.md"), change(before));
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [deletedRow?.snapshotId ?? ""] });
    expect(await readFile(at("a.md"), "utf8")).toBe(change(after));
    expect(await readdir(folder)).not.toContain("Earlier versions");
  });
});

it.each([
  ["has written a sentence in", "Bread is cheap. We have soup. Nobody cooks.\n"],
  ["has written a sentence at the end of", "Bread is cheap. Nobody cooks. We have soup.\n"],
  ["has written a paragraph in", "Bread is cheap. Nobody cooks.\n\nWe have soup.\n"],
])("moves a section back with what the user %s it", async (_, mine) => {
  const paragraph = "Bread is cheap. Nobody cooks.\n";
  const food = `## Food\n\n${paragraph}\nOf the sweets, most are homemade.\n\n`;
  const sports = "## Sports\n\nSome of us ride. Many run.\n\nTeams are rare.\n\nWhoever can swims.\n\n";
  const text = (...sections: string[]) => `# Our office\n\n${sections.join("")}## End\n\nThat is all.\n`;
  await writeFile(at("a.md"), text(sports, food));
  await chatWrites("a.md", text(food, sports));
  await writeFile(at("a.md"), text(food, sports).replace(paragraph, mine));
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.md"), "utf8")).toBe(text(sports, food).replace(paragraph, mine));
});

it("leaves rows of a table out that the user has deleted after the chat had corrected them", async () => {
  const [german, dutch] = ["brook;Bach;common;water", "marsh;Mrasch;rare;land"];
  const row = dutch.replace("Mrasch", "Marsch");
  await writeFile(at("words.csv"), `${german.replace("Bach", "Bahc")}\n${dutch}\n`);
  await chatWrites("words.csv", `${german}\n${row}\n`);
  await writeFile(at("words.csv"), `${german}\n`);
  await list();
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await readFile(at("words.csv"), "utf8")).toBe(`${german.replace("Bach", "Bahc")}\n`);
});

describe("where the user has written in one of two neighbouring paragraphs that the chat has rewritten", () => {
  const trains =
    "Night trains were common once. Most large towns had one. They were slow but cheap, and often full.";
  const costs = "Running them costs a lot. Beds take room. Staff work at night.";
  const prices = "Few can pay for that. Prices rise each year.";
  const all = (...paragraphs: string[]) => `${paragraphs.join("\n\n")}\n`;

  it.each([
    {
      name: "reverts the other one",
      before: all(trains, costs),
      after: all("Once, many towns had cheap night trains.", "They cost a lot to run."),
      mine: ["trains.", "trains, at least in theory."],
      left: all("Once, many towns had cheap night trains, at least in theory.", costs),
    },
    {
      name: "reverts no items of a list, which may have changed places",
      before: all("- screws", "- paint", "- glass"),
      after: all("- glass, 2", "- paint, 1", "- screws, 3"),
      mine: ["glass, 2", "glass, 4"],
    },
    {
      name: "reverts neither if there were three before, since the chat may have moved a thought from one to the other",
      before: all(trains, costs, prices),
      after: all(
        "Once, many towns had cheap night trains, which cost a lot.",
        "Only few can afford a ticket.",
      ),
      mine: ["ticket", "bed"],
    },
  ])("$name", async ({ before, after, mine: [from, to], left }) => {
    await writeFile(at("a.md"), before);
    await chatWrites("a.md", after);
    const users = after.replace(from, to);
    await writeFile(at("a.md"), users);
    await list();
    const answers = await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(answers).toMatchObject([{ reverted: left !== undefined, isMixed: true }]);
    expect(await readFile(at("a.md"), "utf8")).toBe(left ?? users);
    // What is left of the chat's changes stays under review.
    expect(await list()).toMatchObject([{ currentContent: left ?? users, baselineContent: before }]);
    const reverts = await fcs["fcs:reverts"](CALLER, { chatId });
    const snapshotIds = reverts.map(({ snapshotId }) => snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
    expect(await readFile(at("a.md"), "utf8")).toBe(users);
    expect(await list()).toMatchObject([{ currentContent: users, baselineContent: before }]);
  });
});

it("keeps what the user has accepted when a revert has to leave another change, in which they have written", async () => {
  const filePath = at("a.md");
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
  const files = [{ filePath, decisions: { 0: true }, completed: false }];
  await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
  const left = text(fast, mine, third);
  for (const reverted of [true, false]) {
    expect(await fcs["fcs:revertFile"](CALLER, { chatId, filePath })).toMatchObject({
      reverted,
      isMixed: true,
    });
    expect(await readFile(filePath, "utf8")).toBe(left);
    expect(await list()).toMatchObject([
      { currentContent: left, baselineContent: text(fast, second, third) },
    ]);
  }
});

describe.each([
  ["the only change of a file", true],
  ["one of two changes", false],
])("reverting %s, in which the user has written", (_, isOnlyChange) => {
  const rest = isOnlyChange ? "" : "\nThe end.\n";
  const short = "Trains were cheap.\n\nThey had beds.\n";
  const before = short.replace("Trains", "Once, trains");
  const users = short.replace("Trains", "Night trains") + rest;

  const decide = async (filePath: string, isReverted: boolean) => {
    await list();
    const decisions: AcceptedMap = isReverted ? { 0: false } : {};
    const chosen = { filePath, withUsersWords: isReverted };
    if (!isOnlyChange) {
      const files = [{ ...chosen, decisions, completed: false }];
      await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
    } else if (isReverted) await fcs["fcs:revertFile"](CALLER, { chatId, ...chosen });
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

  it("leaves any other file alone", async () => {
    await write("a.c");
    expect(await decide(at("a.c"), true)).toBe(users);
  });
});

it.each([
  ["has added", "A\nmine\nB\nc\nD\n"],
  ["has changed", "A\nB, and mine\nc\nD\n"],
])("removes in no way a line that the user %s among the chat's, and reverts the rest", async (_, users) => {
  const filePath = at("a.txt");
  await writeFile(filePath, "a\nb\nc\nd\n");
  await chatWrites("a.txt", "A\nB\nc\nD\n");
  await writeFile(filePath, users);
  const decide = async (decisions: AcceptedMap) => {
    await list();
    const files = [{ filePath, decisions, completed: false }];
    return fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files });
  };
  const left = { isMixed: true };
  expect(await decide({ 0: false })).toMatchObject([left]);
  expect(await decide({ 0: false, 1: true })).toMatchObject([left]);
  expect(await fcs["fcs:revertFile"](CALLER, { chatId, filePath })).toMatchObject(left);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([left]);
  expect(await decide({ 1: false })).toMatchObject([{ written: true }]);
  expect(await readFile(filePath, "utf8")).toBe(users.replace("D", "d"));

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
    vi.stubEnv("XDG_DATA_HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    const filePath = at("new/a.txt");
    await changes.writeForChat({ chatId, filePath, content: "A\nB\nC\n" }, () =>
      writeProjectFile(filePath, "A\nB\nC\n"),
    );
    await writeFile(filePath, users);
    await list();
    if (last !== users) await chatWrites("new/a.txt", last);
    await fcs["fcs:revertFile"](CALLER, { chatId, filePath });
    await expect(stat(at("new"))).rejects.toThrow("ENOENT");
    expect(await readFile(at("home/Trash/files/a.txt"), "utf8")).toBe(last);
    const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
    await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
    expect(await readFile(filePath, "utf8")).toBe(last);
  },
);

it.each([
  ["", "Abel\nBrandt\nEngel\nHaas\nVogt, Bonn\n", true],
  [", and written in", "Abel\nBrandt\nEngel\nHaas, mine\nVogt, Bonn\n", false],
])("doubles and loses no line of a list that the user has sorted%s", async (_, users, isReverted) => {
  const before = "Vogt\nHaas\nBrandt\nEngel\nAbel\n";
  await writeFile(at("a.txt"), before);
  await chatWrites("a.txt", before.replace("Vogt", "Vogt, Bonn"));
  await writeFile(at("a.txt"), users);
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ reverted: isReverted }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe(isReverted ? before : users);
});

it.each([
  [
    "a list that the reply has rewritten",
    "a.md",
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
  const users = after.replace("%", mine);
  await writeFile(at(name), users);
  await list();
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([{ isMixed: true }]);
  expect(await readFile(at(name), "utf8")).toBe(users);
});

describe("when a formatter has worked on what the chat has written", () => {
  const code = "import { a } from './a';\n\nexport const b = 1;\n";
  const chats = `import { a } from "./a"\n\nexport const b = 1;\nexport const c = x => a(x, "it's", { b: b })\n`;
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
    expect(await list()).toMatchObject([{ baselineContent: left, currentContent: present }]);
    expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toMatchObject([
      { reverted: true, isMixed: false },
    ]);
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
    expect(told).toEqual([]);
  });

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
    await chatWrites(name, text.replace(/,? ?mine\n?/, ""));
    await writeFile(at(name), text);
  }
  await changes.beginCommand(chatId);
  const deleted = Object.entries(texts).map(([name, text]) => ({
    filePath: at(name),
    before: Buffer.from(text),
  }));
  for (const { filePath } of deleted) await rm(filePath);
  await changes.noteCommandWrites(chatId, deleted);
  await changes.checkAfterCommand(chatId);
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
  const listed = list();
  setTimeout(() => writeFile(at("a.txt"), "one\n2\nmine\n"), 50);
  await listed;
  expect(await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true })).toMatchObject([{ reverted: true }]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\ntwo\nmine\n");
});

it.each([
  ["latin1", ""],
  ["utf16le", "\uFEFF"],
] as const)("keeps %s through decisions, others' changes, a revert and its undo", async (encoding, mark) => {
  const encode = (text: string) => Buffer.from(mark + text, encoding);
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

  await writeFile(at("prices.csv"), encode("K\xe4se;5\nBrot;3\n\xd6l;8\nTee;2\nN\xfcsse;4\n"));
  await list();
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("prices.csv") });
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
    const before = Buffer.from("K\xe4se;5\nTee;2\n", "latin1");
    await writeFile(filePath, before);
    await chatWrites("prices.csv", content);
    await list();
    await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath, decisions: { 0: false } });
    expect(await readFile(filePath)).toEqual(before);
    await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath, decisions: {} });
    expect(await readFile(filePath, "utf8").catch(() => null)).toBe(content);
  },
);

it("counts no open lines in an accepted file, whatever its encoding", async () => {
  await writeFile(at("prices.csv"), Buffer.from("K\xe4se;5\n", "latin1"));
  await chatWrites("prices.csv", Buffer.from("K\xe4se;6\n", "latin1"));
  await list();
  await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at("prices.csv"), decisions: { 0: true } });
  expect(await list()).toMatchObject([{ added: 0, removed: 0 }]);
});

it("counts no mark as a change when a table becomes UTF-8, and keeps it after a decision", async () => {
  await writeFile(at("class.csv"), Buffer.from("M\xfcller;all\nOtto;x\nLukasz;all\n", "latin1"));
  await chatWrites("class.csv", "\uFEFFMüller;some\nOtto;x\nŁukasz;all\n");
  expect(await list()).toMatchObject([{ added: 2, removed: 2 }]);
  const decisions = { 0: false, 1: true };
  await fcs["fcs:writeReviewMerged"](CALLER, { chatId, filePath: at("class.csv"), decisions });
  expect(await readFile(at("class.csv"), "utf8")).toBe("\uFEFFMüller;all\nOtto;x\nŁukasz;all\n");
});

it("keeps the one mark of a table that has become UTF-8, also when it's reverted", async () => {
  await writeFile(at("prices.csv"), Buffer.from("K\xe4se;5\nTee;2\n", "latin1"));
  await chatWrites("prices.csv", Buffer.from("K\xe4se;5\nTee;3\n", "latin1"));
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
  expect(await write("odd.txt", shown)).toMatchObject({ written: true });
  await expect(write("odd.txt", "a\ufffd\n")).rejects.toThrow("encoding");
  expect(await readFile(at("odd.txt"))).toEqual(Buffer.concat([odd, odd]));

  expect(await write("made.txt", "")).toMatchObject({ written: true, previousOnDiskContent: "x\n" });
  await expect(stat(at("made.txt"))).rejects.toThrow("ENOENT");
  await write("made.txt", "x\n");
  expect(await readFile(at("made.txt"), "utf8")).toBe("x\n");
  await expect(write("other.txt", "x")).rejects.toThrow("isn't among the files");
});

it("keeps what was decided for every window, and refuses what another hasn't seen", async () => {
  await writeFile(at("a.txt"), "1\n2\n3\n");
  await chatWrites("a.txt", "one\n2\nthree\n");
  await list();
  const write = (content: string, decisions: AcceptedMap, knownDecisions: AcceptedMap) =>
    fcs["fcs:writeReviewMerged"](CALLER, {
      chatId,
      filePath: at("a.txt"),
      content,
      decisions,
      knownDecisions,
    });
  await write("1\n2\nthree\n", { 0: false }, {});
  await expect(write("one\n2\nthree\n", { 1: true }, {})).rejects.toThrow("Another window");
  start();
  const [entry] = await list();
  expect(entry).toMatchObject({ currentContent: "one\n2\nthree\n", decisions: { 0: false } });
  const files = [{ filePath: at("a.txt"), decisions: {}, knownDecisions: { 0: false }, completed: false }];
  expect(await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files })).toMatchObject([
    { written: true },
  ]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("one\n2\nthree\n");
  expect(await list()).toMatchObject([{ decisions: {}, added: 2 }]);
  await write("1\n2\nthree\n", { 0: false }, {});
  await chatWrites("a.txt", "1\n2\n3\n4\n");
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
    const completed = Object.keys(decisions).length > 1;
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [{ filePath, decisions, completed }] });
    await writeFile(filePath, "one\n2\n3\nmine\n");
    await list();
    start();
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
    await changes.beginCommand(chatId);
    const text = `${await readFile(filePath, "utf8")}mine\n`;
    await writeFile(filePath, text);
    const [{ version }] = await list();
    const undone = { chatId, filePath, decisions: {}, knownDecisions: decisions, version };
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
  expect(await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files })).toMatchObject([
    { written: true },
    { written: false },
  ]);
  await expect(chatFails("a.txt")).rejects.toThrow("disk full");
  expect(await list()).toMatchObject([{ completed: true, baselineContent: "1\n" }]);
  await chatWrites("a.txt", "3\n");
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
  await rm(join(folder, "data/file-changes", chatId, `${snapshotIds[2]}.reverted`));
  const answers = await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
  expect(answers).toMatchObject([{ restored: true }, { restored: false }, { restored: false }]);
  expect(await readFile(at("a.c"), "utf8")).toBe("2\r\n");
  expect(await readFile(at("b.c"), "utf8")).toBe("mine\n");
  expect(await readFile(at("c.c"), "utf8")).toBe("1\r\n");
  expect(await list()).toMatchObject([{ filePath: at("a.c"), baselineContent: "1\r\n" }]);
});

it("undoes only the last revert once the chat has written again, without the file that it wrote", async () => {
  for (const name of ["a.txt", "b.txt", "c.txt"]) await chatWrites(name, "1\n");
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  await pause(2);
  await fcs["fcs:revertAll"](CALLER, { chatId });
  const undoable = async () =>
    (await fcs["fcs:reverts"](CALLER, { chatId })).flatMap(({ filePath, isOvertaken }) =>
      isOvertaken ? [] : basename(filePath),
    );
  expect(await undoable()).toEqual(["a.txt", "b.txt", "c.txt"]);
  await chatWrites("b.txt", "2\n");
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
    const [version] = await readdir(at("Earlier versions"));
    expect(await readFile(at(`Earlier versions/${version}`), "utf8")).toBe(corrected);
    expect(told).toEqual([expect.stringContaining(version)]);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at(name), "utf8")).toBe(corrected);
  },
);

it("takes nothing for the chat's that the user has deleted, or made where the chat's file was", async () => {
  for (const name of ["deletedByUser.txt", "deletedByChat.txt"]) await writeFile(at(name), "1\n");
  await chatWrites("reverted.txt", "x\n");
  await fcs["fcs:revertAll"](CALLER, { chatId: lastReplyOf(chatId) });
  await chatWrites("deletedByUser.txt", "2\n");
  await chatWrites("deletedByChat.txt", null);
  await rm(at("deletedByUser.txt"));
  await writeFile(at("deletedByChat.txt"), "mine\n");
  await writeFile(at("reverted.txt"), "mine\n");
  expect(await list()).toEqual([]);
  expect(await fcs["fcs:revertAll"](CALLER, { chatId })).toEqual([]);
  await writeFile(at("deletedByUser.txt"), "2\n");
  expect(await list()).toMatchObject([{ baselineContent: "1\n", currentContent: "2\n" }]);
});

it.each([
  { what: "a file", from: "src/old.txt", to: "src/new.txt" },
  { what: "a folder", from: "src", to: "lib" },
  { what: "a file that the chat made", from: "made/old.txt", to: "made/new.txt" },
  { what: "a folder that the chat made", from: "made", to: "lib" },
  { what: "a file of a chat that rests", from: "src/old.txt", to: "src/new.txt", isAtRest: true },
])(
  "reverts changes, and undoes that, also after the user has renamed $what",
  async ({ from, to, isAtRest }) => {
    const oldPath = from.includes("/") ? from : `${from}/old.txt`;
    const newPath = oldPath.replace(from, to);
    const isMade = from.startsWith("made");
    await mkdir(at("src"));
    await writeFile(at("src/old.txt"), "1\n");
    await changes.writeForChat({ chatId, filePath: at(oldPath), content: "2\n" }, () =>
      writeProjectFile(at(oldPath), "2\n"),
    );
    if (isAtRest) start();
    await rename(at(from), at(to));
    // A window that watches the files may ask before the review is told the new path.
    if (!isAtRest) expect(await list()).toMatchObject([{ filePath: at(newPath) }]);
    await changes.followRename(at(from), at(to));
    expect(await list()).toMatchObject([{ filePath: at(newPath), currentContent: "2\n" }]);

    for (const id of [lastReplyOf(chatId), chatId]) {
      const [reverted] = await fcs["fcs:revertAll"](CALLER, { chatId: id });
      expect(reverted).toMatchObject({ reverted: true, filePath: at(newPath) });
      if (isMade) await expect(stat(dirname(at(newPath)))).rejects.toThrow("ENOENT");
      else expect(await readFile(at(newPath), "utf8")).toBe("1\n");
      const snapshotIds = [String(reverted.deletedRow?.snapshotId)];
      await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
      expect(await readFile(at(newPath), "utf8")).toBe("2\n");
    }
  },
);

const textFiles = async () =>
  (await readdir(folder, { recursive: true }))
    .map((name) => name.replaceAll("\\", "/"))
    .filter((name) => name.endsWith(".txt"))
    .sort();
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
  await vi.waitFor(() => expect(events).toContain("fcs:updated"));
  await commandMoves("b.txt", "new-b.txt");
  await commandMoves("lib", "new");
  const move = (from: string, to: string) => ({
    moved: { from: at(from), to: at(to) },
    added: 0,
    removed: 0,
  });
  const moves = [move("a.txt", "new-a.txt"), move("b.txt", "new-b.txt"), move("lib", "new")];
  expect(await list()).toMatchObject(moves);
  await rename(at("new-a.txt"), `${folder}-elsewhere`);
  expect(await list()).toMatchObject(moves.slice(1));
  await rename(`${folder}-elsewhere`, at("new-a.txt"));
  expect(await list()).toMatchObject(moves);
  expect(await fcs["fcs:stats"](CALLER, { chatId: lastReplyOf(chatId) })).toMatchObject({
    pendingVisible: 3,
  });
  const changed = ["new-a.txt", "new/c.txt", "new/inner/d.txt"];
  for (const name of changed) await chatWrites(name, "2\n");
  for (const id of [lastReplyOf(chatId), chatId]) {
    await fcs["fcs:revertAll"](CALLER, { chatId: id });
    expect(await textFiles()).toEqual(old);
    for (const name of old) expect(await readFile(at(name), "utf8")).toBe("1\n");
    const snapshotIds = (await fcs["fcs:reverts"](CALLER, { chatId: id })).map((one) => one.snapshotId);
    await fcs["fcs:undoReverts"](CALLER, { chatId: id, snapshotIds });
    expect(await textFiles()).toEqual(present);
    expect((await list()).map(({ moved }) => moved?.to)).toEqual([
      ...["new-a.txt", "new-b.txt", "new/c.txt"].map(at),
      undefined,
    ]);
  }

  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("new/c.txt") });
  expect(await textFiles()).toEqual(present);
  expect((await list()).at(-1)).toMatchObject(move("lib", "new"));
  await fcs["fcs:setCompleted"](CALLER, { chatId, filePath: at("new-a.txt"), completed: true });
  await fcs["fcs:clearCompleted"](CALLER, { chatId });
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["b.txt", "lib/c.txt", "lib/inner/d.txt", "new-a.txt"]);
});

it("moves no document away from the user when a later reply is reverted", async () => {
  const told: string[] = [];
  start((text) => told.push(text));
  const old = [".vantre/artifacts/a.txt", "Drafts/b.txt", "Letters/c.txt", "d.txt"];
  for (const name of old) {
    await mkdir(dirname(at(name)), { recursive: true });
    await writeFile(at(name), "1\n");
  }
  await mkdir(at("Parents"));
  await commandMoves(".vantre/artifacts/a.txt", "Parents/a.txt", [
    { filePath: at(".vantre/artifacts/a.txt"), before: Buffer.from("1\n") },
    { filePath: at("Parents/a.txt"), before: null },
  ]);
  await commandMoves("Drafts", "Parents/Drafts");
  await commandMoves("Letters", "Parents/Letters");
  changes.beginReply(chatId);
  await writeFile(at("Parents/Letters/mine.txt"), "mine\n");
  await chatWrites("d.txt", "2\n");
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
    if (time.includes("Vantre")) start();
    if (isDuringCommand) {
      // A window that watches the files asks at once.
      await list();
      await changes.noteCommandWrites(chatId, []);
      await changes.checkAfterCommand(chatId);
    }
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
    expect(told.splice(0)).toEqual([hostText("nameTaken", { path: at("b.txt"), former: at("a.txt") })]);
    expect(await list()).toEqual(seen);
    expect(await fcs["fcs:reverts"](CALLER, { chatId: id })).toEqual([]);
    expect(await changes.takeNews(chatId)).toEqual([]);
    expect(await fcs["fcs:stats"](CALLER, { chatId: lastReplyOf(chatId) })).toMatchObject({
      pendingVisible: 2,
    });
  }
  await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["a.txt"]);
  expect(await readFile(at("a.txt"), "utf8")).toBe("old\n");
});

const BOTH = "mkdir lib; echo 1 > lib/a.txt; echo 2 > lib/b.txt";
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
    changes.beginReply(chatId);
    for (const command of commands) await runForChat(changes, folder, chatId, command);
    const readNews = async () =>
      describeReview(await changes.takeNews(chatId), (path) => relative(folder, path));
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
  await commandMoves("new/a.txt", "new/c.txt");
  const answers = await fcs["fcs:revertAll"](CALLER, { chatId });
  expect(await textFiles()).toEqual(["lib/a.txt", "lib/b.txt"]);
  const snapshotIds = answers.map(({ deletedRow }) => String(deletedRow?.snapshotId));
  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds });
  expect(await textFiles()).toEqual(["new/b.txt", "new/c.txt"]);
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
  const decided = { filePath: at("former/b.txt"), decisions: { 0: false } };
  await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [decided] });
  const [{ snapshotId }] = await fcs["fcs:reverts"](CALLER, { chatId });
  await rename(at("former"), at("present"));
  await changes.replacePaths([chatId], (text) => text.replaceAll("former", "present"));

  await fcs["fcs:undoReverts"](CALLER, { chatId, snapshotIds: [snapshotId] });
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
  await rename(at("present/a.txt"), at("a.txt"));
  expect(await changes.placeOfNamed(at("present/a.txt"), chatId)).toBe(at("a.txt"));
});

it.each(["accepts", "rejects"])(
  "leaves out of a reply's revert what the user %s, until that is undone",
  async (act) => {
    const reply = lastReplyOf(chatId);
    const filePath = at("a.txt");
    await writeFile(filePath, "1\n");
    await chatWrites("a.txt", "2\n");
    const open = async () =>
      (await fcs["fcs:list"](CALLER, { chatId: reply })).entries.filter(({ completed }) => !completed);
    const [{ version }] = await list();
    const [content, decisions]: [string, AcceptedMap] =
      act === "accepts" ? ["2\n", {}] : ["1\n", { "0": false }];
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
    await vi.waitFor(async () =>
      expect((await fcs["fcs:list"](CALLER, { chatId: reply })).entries).toEqual([]),
    );
    await chatWrites("a.txt", inLines("one 2 3 four 5 6 seven"));

    // The first decisions are undone.
    let knownDecisions = {};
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
  await writeFile(at("a.c"), "1\nmine\n3\n");
  const snapshotIds = [deletedRow?.snapshotId ?? ""];
  const answers = await fcs["fcs:undoReverts"](CALLER, { chatId: reply, snapshotIds });
  expect(answers).toMatchObject([{ restored: false }]);
  expect(await list()).toEqual([]);
});

/** Starts the host as if the review hadn't been used for a week. */
async function startAWeekLater(): Promise<string> {
  const copies = join(folder, "data/file-changes", chatId);
  const before = new Date(Date.now() - 8 * 24 * 60 * 60 * 1000);
  await utimes(join(copies, "snapshots.json"), before, before);
  start();
  await changes.clearSettled();
  return copies;
}

it("deletes the copies of what was accepted or reverted long ago, and no others, of chats that rest", async () => {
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
  old.reverted.at -= 8 * 24 * 60 * 60 * 1000;
  await writeFile(listPath, JSON.stringify({ rows }));
  const left = (await readdir(await startAWeekLater())).map((name) => name.split(".")[0]);
  expect(new Set(left)).toEqual(new Set(["snapshots", recent.snapshotId, open.snapshotId]));
  expect(await list()).toMatchObject([{ filePath: at("open.txt"), baselineContent: "1\n" }]);
});

it("can undo a revert that a killed host had just written", async () => {
  const listPath = join(folder, "data/file-changes", chatId, "snapshots.json");
  await writeFile(at("a.txt"), "1\n");
  await chatWrites("a.txt", "2\n");
  await list();
  const saved: string[] = [];
  await changes.review(chatId, async ({ snapshots }) => {
    const { save } = snapshots;
    snapshots.save = async () => {
      await save();
      saved.push(await readFile(listPath, "utf8"));
    };
  });
  await fcs["fcs:revertFile"](CALLER, { chatId, filePath: at("a.txt") });
  const [beforeWrite] = saved;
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
  expect(await list()).toMatchObject([{ added: 1, removed: 1 }]);
});

describe.each([
  { project: "without Git", setUp: "" },
  {
    project: "in a repository",
    setUp: "echo data > .gitignore; git init -q; git add *.md; git commit -qm One",
  },
])("follows files that get one another's names, $project:", ({ setUp }) => {
  if (setUp) needsProgram("git");
  const textOf = (what: string) => `# ${what}\n${`${what} and more\n`.repeat(9)}`;
  const mine = (text: string) => `${text}mine\n`;
  const readAll = async () => {
    const names = (await readdir(folder)).filter((name) => name.endsWith(".md")).sort();
    return Object.fromEntries(
      await Promise.all(names.map(async (name) => [name, await readFile(at(name), "utf8")])),
    );
  };
  const [lines, talks] = ["lines", "interviews"].map(textOf);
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
    expect(news.match(/is called/g)).toHaveLength(2);
    await undo();
    expect(await readAll()).toEqual(now);

    vi.stubEnv("XDG_DATA_HOME", at("home"));
    onTestFinished(() => void vi.unstubAllEnvs());
    for (const name of ["6.md", "7.md"]) await writeFile(at(name), mine(await readFile(at(name), "utf8")));
    const written = await readAll();
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readAll()).toEqual({ "6.md": mine(lines), "7.md": isSwap ? mine(talks) : talks });
    if (!isSwap) expect(await readFile(at("home/Trash/files/6.md"), "utf8")).toBe(written["6.md"]);
    await undo();
    expect(await readAll()).toEqual(written);
  });
});

describe("in a repository", () => {
  needsProgram("git");
  const commitAutomatically = (name: string) =>
    commitOwnFiles(
      folder,
      async () => ({ written: [at(name)] }),
      async () => undefined,
    );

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
    run("git init -q; git config core.autocrlf true; git add a.txt; git commit -qm One");
    await put("1\n2\n3\n4\n5\nmine\n");
    const text = "one\n2\n3\n4\nfive\nmine\n";
    await chatWrites("a.txt", text.replaceAll("\n", lineEnd));
    await put(committedOf(text));
    run("git add a.txt; git commit -qm Two");
    await put(text);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId, isUnseen: true });
    expect(await readFile(at("a.txt"), "utf8")).toBe(left.replaceAll("\n", lineEnd));
  });

  it("doesn't take its own revert for the user's work when the chat makes the change again", async () => {
    shellIn(folder)("echo data > .gitignore; echo 1 > a.txt; git init -q; git add .; git commit -qm One");
    const change = () => runForChat(changes, folder, chatId, "echo 2 > a.txt");
    await change();
    await commitAutomatically("a.txt");
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe("1\n");
    expect(await change()).toBe("");
    await writeFile(at("a.txt"), "mine\n");
    expect(await change()).toContain("thrown away");
  });

  it("leaves a file alone that the chat has made and the user has committed, and then changed", async () => {
    const run = shellIn(folder);
    run("git init -q");
    await chatWrites("a.txt", "1\n2\n");
    run("git add a.txt; git commit -qm One");
    await writeFile(at("a.txt"), "mine\n1\n2\n");
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe("mine\n1\n2\n");
  });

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

  it("doesn't go back behind a commit of which the user has changed a line again", async () => {
    const run = shellIn(folder);
    await writeFile(at("a.txt"), "1\n2\n3\n");
    run("git init -q; git add a.txt; git commit -qm One");
    await chatWrites("a.txt", "one\n2\n3\n");
    await writeFile(at("a.txt"), "one\n2\nmine\n");
    run("git commit -qam Two");
    await writeFile(at("a.txt"), "one\n2\nmine, again\n");
    expect(await list()).toEqual([]);
  });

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
      await writeFile(at("src/other.txt"), "1\n2\n3\nfour\n");
      run("cp src/other.txt older.txt; git init -q; echo data > .gitignore; git add src; git commit -qm One");
      await chatWrites("src/a.txt", "1\n2\n3\nfour\n");
      // If the file is open, its new path is noticed before the command has ended.
      const notice = () => changes.followOthersRename(at("src/a.txt"), at(now));
      for (const command of commands) await runForChat(changes, folder, chatId, command, notice);
      expect(events).toContain("fcs:renamed");
      const isNow = [{ filePath: at(now), added: 1, removed: 1, currentContent: `1\n2\n3\n${text}\n` }];
      expect(await list()).toMatchObject(isNow);
      expect(changes.pathsOf(at("src/a.txt"))).toEqual(expect.arrayContaining([at("src/a.txt"), at(now)]));
      const nameNews = (from: string, to: string) =>
        from === to ? [] : [{ formerPath: at(from), filePath: at(to) }];
      for (const id of [lastReplyOf(chatId), chatId]) {
        const [{ deletedRow }] = await fcs["fcs:revertAll"](CALLER, { chatId: id });
        expect(await readFile(at("src/a.txt"), "utf8")).toBe("1\n2\n3\n4\n");
        expect(await list()).toEqual([]);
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
    for (const name of ["a", "b", "c"]) await writeFile(at(`${name}.txt`), `${`${name}\n`.repeat(9)}4\n`);
    run("echo data > .gitignore; git init -q; git add *.txt; git commit -qm One");
    const command = `mkdir lib; for f in *.txt; do git mv "$f" "lib/\${f%.txt}.md"; done; sed -i s/4/four/ lib/a.md`;
    await runForChat(changes, folder, chatId, command);
    expect(await list()).toMatchObject([
      { moved: { from: at("a.txt"), to: at("lib/a.md") }, added: 1, removed: 1 },
      { moved: { from: at("b.txt"), to: at("lib/b.md") }, added: 0 },
      { moved: { from: at("c.txt"), to: at("lib/c.md") }, added: 0 },
    ]);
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
    run("git commit -qam Two");
    expect(await list()).toEqual([]);
    run("git switch -q main; echo else > a.txt; git commit -qam Three");
    expect(await list()).toEqual([]);
    await runForChat(changes, folder, chatId, "git merge -q side || true");
    expect(await list()).toEqual([]);
    await chatWrites("a.txt", text("one", "mine"));
    await runForChat(changes, folder, chatId, "git add a.txt && git commit -qm Four");

    await chatWrites("b.txt", text("two", "7"));
    await changes.beginCommand(chatId);
    await writeFile(at("b.txt"), text("two", "mine"));
    await changes.noteCommandWrites(chatId, []);
    await changes.checkAfterCommand(chatId);
    await list();
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("b.txt"), "utf8")).toBe(text("one", "mine"));
  });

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
    expect(await readFile(at("a.txt"), "utf8")).toBe(left ?? "one\n2\n3\n4\nmine\n");
  });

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
        expect(await list()).toHaveLength(command === commands[0] ? 1 : 0);
        run(`export GIT_COMMITTER_DATE='2040-01-01 00:00:00 +0000'; ${command}`);
      }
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
    run("git stash -q; sed -i s/1/theirs/ a.txt; git commit -qam Two; git stash pop -q || true");
    const revert = async () => {
      await list();
      await fcs["fcs:revertAll"](CALLER, { chatId });
      return readFile(at("a.txt"), "utf8");
    };
    expect(await revert()).toMatch(/^<{7} .*\ntheirs\n(.*\n)*one\n/);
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
    run("git init -q; echo data > .gitignore; save One; echo more | tee -a mine.txt >> both.txt");
    run("git add mine.txt both.txt; echo staged >> some.txt; git add some.txt; echo not staged >> some.txt");
    await chatWrites("some.txt", "some.txt\ntwo\n3\nstaged\nnot staged\n");
    await chatWrites("edited.txt", "changed\n");
    await chatWrites("inPart.txt", "changed\n2\nthree\n");
    await chatWrites("both.txt", "both.txt\ntwo\n3\nmore\n");
    const command = `git add edited.txt inPart.txt
      git mv src lib; git mv b.txt c.txt; git mv renamed.txt d.txt; git rm -q gone.txt; echo new > new.txt; git add new.txt`;
    await runForChat(changes, folder, chatId, command);
    await chatWrites("c.txt", "changed\n");
    await chatWrites("renamed.txt", "see d.txt\n");
    await chatWrites("edited.txt", "changed again\n");
    await list();
    const inPart = { filePath: at("inPart.txt"), decisions: { 0: false, 1: true } };
    await fcs["fcs:writeReviewMergedBatch"](CALLER, { chatId, files: [inPart] });
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(run("git status --porcelain").split("\n")).toEqual([
      "M  both.txt",
      "M  inPart.txt",
      "M  mine.txt",
      "MM some.txt",
    ]);
    expect(run("git show :inPart.txt :some.txt")).toBe("inPart.txt\n2\nthree\nsome.txt\n2\n3\nstaged");
  });

  it("stages no plain text of a file that Git encrypts", async () => {
    const run = shellIn(folder);
    await writeFile(at("secret.txt"), "1\n2\n3\n");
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
    expect(run("git show :secret.txt")).toBe("b\nc\nd");
  });

  it("tells the former name of a renamed file that stays as it is", async () => {
    shellIn(folder)("git init -q; echo data > .gitignore");
    await writeFile(at("a.txt"), "1\n");
    await chatWrites("a.txt", "one\n");
    await runForChat(changes, folder, chatId, "mv a.txt b.txt");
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
    run("git init -q; git commit -q --allow-empty -m One");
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
    await chatWrites("a.txt", "ours\n");
    expect(await list()).toHaveLength(1);
    run("git add a.txt; git commit -q --no-edit");
    await chatWrites("a.txt", "ours\nmore\n");
    expect(await list()).toMatchObject([{ baselineContent: "ours\n" }]);
  });

  it("counts what the user has committed as accepted, but not what was committed automatically", async () => {
    for (const [name, value] of Object.entries(GIT_ENV)) vi.stubEnv(name, value);
    onTestFinished(() => void vi.unstubAllEnvs());
    const run = shellIn(folder);
    run("git init -q; echo data > .gitignore; save One");
    for (const name of ["a", "b", "c", "d"]) await chatWrites(name, "new\n");
    run("git add a; git commit -qm Two");
    await commitAutomatically("b");
    run("git add c; git commit -qm Three");
    await commitAutomatically("d");
    expect(await list()).toMatchObject([{ filePath: at("b") }, { filePath: at("d") }]);
  });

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
      await runForChat(changes, folder, "chat-b", command);
      await list();
      await fcs["fcs:list"](CALLER, { chatId: "chat-b" });
      await fcs["fcs:revertAll"](CALLER, { chatId: "chat-b" });
      await writeFile(at("a.js"), "1\na\n2\n3\nmine\n");
      run("git commit -qam Mine");
      expect(await list()).toMatchObject([{ filePath: at("a.js"), baselineContent: "1\n2\n3\nmine\n" }]);
    },
  );

  it("finds the log of commits in a worktree, so that it hears of them", async () => {
    const run = shellIn(folder);
    run("git init -q main; cd main; git commit -q --allow-empty -m One; git worktree add -q ../tree");
    const [log] = await logOf(at("tree/a.txt"));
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
    await vi.waitFor(() => expect(events).toContain("fcs:captured externalChange"), 10_000);
    await fcs["fcs:stop-watch"](CALLER, { chatId });

    await chatWrites("a.txt", "3\n", chatId, "first");
    await chatWrites("a.txt", "4\n", chatId, "second");
    await fcs["fcs:revertAll"](CALLER, { chatId });
    expect(await readFile(at("a.txt"), "utf8")).toBe("2\n");
    expect(await fcs["fcs:reverts"](CALLER, { chatId })).toMatchObject([{ calls: ["first", "second"] }]);
  });
});

it("reviews the work of a task's agents as one, also after a restart", async () => {
  await writeFile(at("a.txt"), "works\n");
  await changes.share("first", "first");
  await chatWrites("a.txt", "stub\n", "first");
  await changes.share("second", "first");
  await chatWrites("a.txt", "better\n", "second");
  start();
  const { entries } = await fcs["fcs:list"](CALLER, { chatId: "second" });
  expect(entries).toMatchObject([{ baselineContent: "works\n", currentContent: "better\n" }]);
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
  expect(events).toEqual(["fcs:captured externalChange", "fcs:updated"]);
  await writeFile(at("src/a.txt"), "2\n");
  await vi.waitFor(() => expect(events.slice(2)).toEqual(["fcs:updated"]), 10_000);
  await fcs["fcs:stop-watch"](CALLER, { chatId });
});
