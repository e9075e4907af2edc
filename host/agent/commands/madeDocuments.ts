import { existsSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { createQueues } from "../../async/inOrder";
import { staysInside } from "../../disk/followLinks";
import { keepVersion } from "../../disk/keepVersion";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { logOf } from "../../fileChanges/takeUpCommits";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";

/**
 * Agents make documents with scripts, and the user corrects them in other programs, such as Word. If a command then
 * overwrites such a document, the user's version is kept beside it. What the command has changed also comes under
 * review, so that the user can take it back.
 */
export interface MadeDocuments {
  /**
   * Call this before a command of an agent starts, and the returned function when the command has ended. If the user's
   * version of a document was kept, it returns a text that tells the model. Leave out `chatId` for a command that runs in
   * the background. It can run for days, so the documents that change in the meantime don't come under review.
   */
  beginCommand(project: Project, chatId?: string): Promise<() => Promise<string>>;
  /** Call this when an agent has written a file without a command. Otherwise it would count as the user's work. */
  noteWrite(filePath: string): Promise<void>;
}

/**
 * The date and size of a file, for example "1777646400000 5120". This is enough to recognize a document that an agent
 * has made, even if the user has renamed it or moved it to another project.
 */
type State = string;

const FOLDER = join(".vantre", "artifacts");
/** Matches scripts, the packages that they install, and what office programs put beside an open document. */
const NO_DOCUMENT = /^([.~]|node_modules$)/;
/** Larger files are films and the like, which nobody corrects. */
const MOST_BYTES = 100_000_000;
const MOST_STATES = 2000;
/** Before each command, this many documents are read for the review, the newest first. */
const MOST_REVIEWED = 100;
const MOST_REVIEWED_BYTES = 30_000_000;

const dateOf = (state: State): number => Number.parseInt(state, 10);
const sizeOf = (state: State): number => Number(state.split(" ")[1]);

async function stateOf(path: string): Promise<State | undefined> {
  // The file can be missing by now, or locked by another program. No command should fail for that.
  const stats = await stat(path).catch(() => null);
  if (stats && stats.size <= MOST_BYTES) return `${Math.floor(stats.mtimeMs)} ${stats.size}`;
}

/** Returns the state of each document, by its path in `FOLDER`. */
async function readStates({ folder }: Project): Promise<Map<string, State>> {
  const states = new Map<string, State>();
  const documents = join(folder, FOLDER);
  async function add(inner: string): Promise<void> {
    for (const entry of await readdir(join(documents, inner), { withFileTypes: true }).catch(() => [])) {
      if (NO_DOCUMENT.test(entry.name)) continue;
      const name = join(inner, entry.name);
      if (entry.isDirectory()) await add(name);
      const state = entry.isFile() && (await stateOf(join(documents, name)));
      if (state) states.set(name, state);
    }
  }
  if (existsSync(documents) && (await staysInside(documents, folder))) await add("");
  return states;
}

/** Whether there is a new commit since then, or Git has switched to another one. */
async function isOtherCommit(path: string, since: number): Promise<boolean> {
  const [log] = await logOf(path);
  const stats = log ? await stat(log).catch(() => null) : null;
  return stats !== null && stats.mtimeMs >= since;
}

/** Returns the names of the documents that are read for the review. */
function chooseReviewed(states: ReadonlyMap<string, State>): Set<string> {
  const newest = [...states].sort(([, a], [, b]) => dateOf(b) - dateOf(a)).slice(0, MOST_REVIEWED);
  let room = MOST_REVIEWED_BYTES;
  const chosen = newest.filter(([, state]) => {
    const fits = sizeOf(state) <= room;
    if (fits) room -= sizeOf(state);
    return fits;
  });
  return new Set(chosen.map(([name]) => name));
}

export async function openMadeDocuments(
  dataDir: string,
  tellUser: (text: string) => void,
  fileChanges: Pick<FileChanges, "isAsReviewed" | "noteCommandWrites">,
): Promise<MadeDocuments> {
  const path = join(dataDir, "made-documents.json");
  const stored = await readRecordFile(path, tellUser, { "since?": "number", "states?": ["string"] });
  /** The states in which agents have left documents since then. Older documents count as theirs too. */
  const states = new Set(stored.states as State[] | undefined);
  let since = (stored.since as number | undefined) ?? Date.now();
  const save = createSaver(path, () => JSON.stringify({ since, states: [...states] }));
  const inOrder = createQueues();

  function noteStates(left: State[]): void {
    if (left.length === 0) return;
    for (const state of left) states.add(state);
    for (const state of [...states].slice(0, -MOST_STATES)) {
      states.delete(state);
      since = Math.max(since, dateOf(state));
    }
    save().catch((error: Error) => tellUser(error.message));
  }

  /** Whether the user has written or corrected the document since an agent last wrote it. */
  async function isOfUser(path: string, state: State, chatId?: string): Promise<boolean> {
    if (states.has(state) || dateOf(state) < since) return false;
    // When the user takes back what a command has changed, this writes the document too.
    const isTakenBack = chatId !== undefined && (await fileChanges.isAsReviewed(chatId, path));
    if (isTakenBack) noteStates([state]);
    return !isTakenBack;
  }

  async function beginCommand(project: Project, chatId?: string): Promise<() => Promise<string>> {
    const pathOf = (name: string) => join(project.folder, FOLDER, name);
    const began = Date.now();
    const before = await readStates(project);
    const reviewed = chatId ? chooseReviewed(before) : new Set<string>();
    const contents = new Map<string, Buffer>();
    const ofUser: { name: string; state: State; content: Buffer }[] = [];
    for (const [name, state] of before) {
      const isCorrected = await isOfUser(pathOf(name), state, chatId);
      if (!isCorrected && !reviewed.has(name)) continue;
      // If this fails, another program has locked the document, so the command can't write it either.
      const content = await readFile(pathOf(name)).catch(() => null);
      if (!content) continue;
      contents.set(name, content);
      if (isCorrected) ofUser.push({ name, state, content });
    }
    return async () => {
      const after = await readStates(project);
      // A document that the command has only renamed keeps its state.
      const [old, present] = [new Set(before.values()), new Set(after.values())];
      const writes = [...new Set([...before.keys(), ...after.keys()])].flatMap((name) => {
        const [was, is] = [before.get(name), after.get(name)];
        const content = was ? contents.get(name) : null;
        const isUnchanged = (was && present.has(was)) || (is && old.has(is));
        // Another agent has written the document while this command was running.
        const isOthers = is && states.has(is);
        return isUnchanged || isOthers || content === undefined
          ? []
          : { filePath: pathOf(name), before: content };
      });
      noteStates([...present].filter((state) => !old.has(state)));
      // A command that changes more files has unpacked or copied something. If there is a new commit, the changes are in
      // it, or Git has switched to other versions of the documents.
      const isForReview = chatId && writes.length > 0 && writes.length <= MOST_REVIEWED;
      if (isForReview && !(await isOtherCommit(pathOf(""), began)))
        await fileChanges.noteCommandWrites(chatId, writes).catch((error: Error) => tellUser(error.message));
      const kept: string[] = [];
      for (const { name, state, content } of ofUser) {
        if (!after.has(name) || present.has(state)) continue;
        const version = await keepVersion(pathOf(name), content, dateOf(state), tellUser);
        kept.push(JSON.stringify(join(FOLDER, dirname(name), version).replaceAll(sep, "/")));
      }
      return kept.length > 0
        ? `[This command has overwritten what the user had written or corrected. Their version is kept as ${kept.join(", ")}. Take over from there what the new one lacks.]`
        : "";
    };
  }

  return {
    beginCommand: (project, chatId) =>
      inOrder(project.folder, async () => {
        const end = await beginCommand(project, chatId);
        return () => inOrder(project.folder, end);
      }),
    noteWrite: async (filePath) => {
      const [folder, name] = filePath.split(join(sep, FOLDER, sep));
      if (!name || NO_DOCUMENT.test(name)) return;
      await inOrder(folder, async () => {
        const state = await stateOf(filePath);
        if (state) noteStates([state]);
      });
    },
  };
}
