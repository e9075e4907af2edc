/*
 * Tests how decisions on edits are stored when writing the files succeeds, fails or is cut off,
 * and when the decision is outdated or its note is forged. Each test gets a temporary project with
 * three undecided edits, one per file, and works on real files there. `acceptAll` builds the
 * decision, a callback stands in for the host's writing, and `decisions` reads back what was
 * recorded.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DecidedFile, DecidedFiles, FileDiff } from "../../contract";
import { type Project, projectIn } from "../storage/knownProjects";
import { createSeals } from "../storage/seals";
import type { ChatFolder } from "./chatFolder";
import { keepEdits, readEdits, recordDecision } from "./decidedEdits";
import { SideRecords } from "./sideRecords/sideRecords";

const [chatId, messageId] = ["chat", "reply"];
const seal = createSeals();
let project: string;
/**
 * The default `seals` is shared by all calls, so a note written before the pretended restart still
 * counts as the program's own after it. The side records are made anew each time.
 */
const openChats = (seals = seal) => ({
  folder: () => ({ path: join(project, "chat") }) as ChatFolder,
  sideRecords: new SideRecords(),
  seal: ({ id }: Project) => seals(id),
});

const here = () => projectIn(project);
const at = (name: string) => join(project, name);
const editOf = (name: string, currState = {}): FileDiff => ({
  diffId: { chatId, messageId, filepath: at(name) },
  fileEditDescription: "",
  rawSearchReplaceText: "",
  status: "done",
  currState,
});
const accepted = { 0: true };
const names = ["a.ts", "b.ts", "new.ts"];
/**
 * `known` says that the window saw each edit undecided, which matches what `beforeEach` stores.
 * The content "new" is what `write` puts into the files, so the noted hash fits a file once it's
 * written.
 */
const acceptAll = (): DecidedFiles => ({
  project,
  chatId,
  messageId,
  _actionStack: [{ returnState: {}, actionToUndo: { level: "messageAction", action: { type: "accept" } } }],
  files: names.map((name) => ({
    filePath: at(name),
    write: { before: "old", content: "new" },
    isOfTool: false,
    edits: [editOf(name, accepted)],
    known: [{}],
  })),
});
const write = ({ filePath }: DecidedFile) => writeFile(filePath, "new");
const decisions = async (chats = openChats()) => {
  const { fileDiffs, _actionStack } = (await readEdits(chats, here(), chatId))[messageId];
  return [fileDiffs.map(({ currState }) => currState), _actionStack.length];
};

beforeEach(async () => {
  project = await mkdtemp(join(tmpdir(), "vantre-decided-"));
  await mkdir(at("chat"));
  const fileDiffs = names.map((name) => editOf(name));
  // The three files themselves aren't made, so a file that a test hasn't written can't match the
  // hash in a note. This call also creates the folder `records`, which the last test needs.
  await keepEdits(openChats(), here(), chatId, { [messageId]: { fileDiffs, _actionStack: [] } });
});
afterEach(() => rm(project, { recursive: true, maxRetries: 10 }));

it.each([
  ["before the first file", 0, [{}, {}, {}], 0],
  ["between two files", 1, [accepted, {}, {}], 1],
  ["after the last file", 3, [accepted, accepted, accepted], 1],
])(
  "records what stands in the files when the host was killed %s",
  async (_when, written, states, undoable) => {
    let count = 0;
    await new Promise<void>((killed) => {
      void recordDecision(openChats(), here(), acceptAll(), async (file) => {
        if (count === written) {
          killed();
          // A promise that never settles stops `recordDecision` here, as a kill would: the note is
          // on the disk, but the decision isn't recorded yet.
          return new Promise(() => {});
        }
        count++;
        await write(file);
        // With 3 files to write there is no fourth call that could stop at the check above, so the
        // stop comes right after the last write.
        if (count === names.length) {
          killed();
          return new Promise(() => {});
        }
      });
    });
    // Loads the code anew, as a restart does, since the killed write would hold its queue for ever.
    vi.resetModules();
    const { readEdits: readAnew } = await import("./decidedEdits");
    const { fileDiffs, _actionStack } = (await readAnew(openChats(), here(), chatId))[messageId];
    expect([fileDiffs.map(({ currState }: FileDiff) => currState), _actionStack.length]).toEqual([
      states,
      undoable,
    ]);

    // What the user writes later doesn't change a finished decision.
    for (const name of names) await writeFile(at(name), "the user's");
    // The first read recorded the decision and cleared the note, so this read has no hashes left
    // to compare with the changed files.
    expect(await readAnew(openChats(), here(), chatId)).toMatchObject({ [messageId]: { fileDiffs } });
  },
);

it("refuses a decision that was made without knowing another window's", async () => {
  // Only a.ts is decided here. Its stored state is then `{ 0: true }`, while the next decision
  // still knows it as `{}`, so that file alone is refused.
  await recordDecision(openChats(), here(), { ...acceptAll(), files: acceptAll().files.slice(0, 1) }, write);
  const failures = await recordDecision(openChats(), here(), acceptAll(), write);
  expect(failures).toEqual([expect.stringContaining("Another window"), null, null]);
});

it("keeps the decisions on files that were written, and tells why others weren't", async () => {
  const failures = await recordDecision(openChats(), here(), acceptAll(), async (file) => {
    if (file.filePath === at("b.ts")) throw new Error("no rights");
    await write(file);
  });
  expect(failures).toEqual([null, expect.stringContaining("no rights"), null]);
  // The failed file keeps its undecided state, yet the action is stored once for the whole reply.
  expect(await decisions()).toEqual([[accepted, {}, accepted], 1]);
});

it("takes no decision from a folder that somebody else has filled", async () => {
  const records = at("chat/records");
  // A null hash stands for a deleted file, and none of these files exist. Without the check of the
  // seal, all three would count as written and be recorded as accepted.
  const files = names.map((name) => ({ filePath: at(name), edits: [editOf(name, accepted)], hash: null }));
  await writeFile(join(records, "decision-under-way.json"), JSON.stringify({ ...acceptAll(), files }));
  expect(await decisions()).toEqual([[{}, {}, {}], 0]);
  // A note that isn't the program's own is cleared too, not just passed over.
  await expect(readFile(join(records, "decision-under-way.json"))).rejects.toThrow("ENOENT");
});
