import { existsSync, statSync } from "node:fs";
import { opendir, readFile, stat } from "node:fs/promises";
import { basename, dirname, join, parse, resolve, sep } from "node:path";
import { hostText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { staysInside } from "../../disk/followLinks";
import { EARLIER_VERSIONS, keepVersion } from "../../disk/keepVersion";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { findRoot, logOf } from "../../fileChanges/takeUpCommits";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import { skimCommand } from "./skimCommand";

/**
 * Agents make and change documents with scripts, and the user writes them in other programs, such as Word. If a command
 * overwrites what the user has written, their version is kept. What the command has changed also comes under
 * review, so that the user can take it back.
 */
export interface MadeDocuments {
  /**
   * Call this before a command of an agent starts, and the returned function when the command has ended. It returns a
   * text that tells the model what has happened to the user's documents, or "". Leave out `chatId` for a command that
   * runs in the background. It can run for days, so the documents that change in the meantime don't come under review.
   */
  beginCommand(project: Project, command: string, chatId?: string): Promise<() => Promise<string>>;
  /** Call this when an agent has written a file without a command. Otherwise it would count as the user's work. */
  noteWrite(filePath: string): void;
}

/**
 * The date and size of a file, for example "1777646400000 5120". This is enough to recognize a document that an agent
 * has made, even if the user has renamed it or moved it to another project.
 */
type State = string;

/** Agents put what they make here. */
const MADE_HERE = join(".vantre", "artifacts");
/**
 * The user's own documents lie anywhere in the project's folder. Source code isn't among them, since a copy beside it
 * could become a part of the program.
 */
const OWN_DOCUMENT = /\.(docx?|docm|odt|rtf|xlsx?|xlsm|ods|csv|tsv|pptx?|odp|pdf|md|txt)$/i;
const SCRIPT = /\.(py|[cm]?[jt]s|sh|rb|ps1)$/i;
/** Matches scripts, the packages that they install, and what office programs put beside an open document. */
const NO_DOCUMENT = /^([.~]|(node_modules|venv|__pycache__)$)/;
/** In a project with more files, only what agents have made is watched. */
const MOST_FILES = 1000;
/** So much is read before a command, the smallest documents first. The largest are films and the like. */
const MOST_BYTES = 100_000_000;
/** So long after a command, the documents needn't be read again for the next one. */
const KEEP_READ_MS = 60_000;
const MOST_STATES = 2000;
/** A command that changes more documents has unpacked or copied something. */
const MOST_REVIEWED = 100;
/** Nobody saves more documents than this while a command runs. */
const MOST_SAVED = 2;

const dateOf = (state: State): number => Number.parseInt(state, 10);
const sizeOf = (state: State): number => Number(state.split(" ")[1]);

const toState = ({ mtimeMs, size }: { mtimeMs: number; size: number }): State =>
  `${Math.floor(mtimeMs)} ${size}`;

/**
 * Returns the state of each document, by its path in the project's folder. The user's own documents are left out if
 * `withOwn` is false, or if there are too many files. `hasOwn` tells whether they are there.
 */
async function readStates({ folder }: Project, withOwn: boolean) {
  let room = Number.POSITIVE_INFINITY;
  async function add(inner: string, names: RegExp, states: Map<string, State>): Promise<void> {
    const found: Promise<void>[] = [];
    const look = async (name: string) => {
      // The file can be missing by now, or locked by another program. No command should fail for that.
      const stats = await stat(join(folder, name)).catch(() => null);
      if (stats) states.set(name, toState(stats));
    };
    try {
      for await (const entry of await opendir(join(folder, inner), { bufferSize: 200 })) {
        if (room-- <= 0) break;
        if (NO_DOCUMENT.test(entry.name) || entry.name === EARLIER_VERSIONS) continue;
        const name = join(inner, entry.name);
        if (entry.isDirectory()) found.push(add(name, names, states));
        else if (entry.isFile() && names.test(name)) found.push(look(name));
      }
    } catch {
      // The folder is missing, or can't be read.
    }
    await Promise.all(found);
  }
  const made = new Map<string, State>();
  const documents = join(folder, MADE_HERE);
  if (existsSync(documents) && (await staysInside(documents, folder))) await add(MADE_HERE, /./, made);
  const own = new Map<string, State>();
  room = MOST_FILES;
  if (withOwn) await add("", OWN_DOCUMENT, own);
  const hasOwn = withOwn && room >= 0;
  return { states: hasOwn ? new Map([...made, ...own]) : made, hasOwn };
}

/** Whether there is a new commit since then, or Git has switched to another one. */
async function isOtherCommit(path: string, since: number): Promise<boolean> {
  const [log] = await logOf(path);
  const stats = log ? await stat(log).catch(() => null) : null;
  return stats !== null && stats.mtimeMs >= since;
}

/** Returns the command's text, with those of the scripts that it runs. */
async function readWhole(command: string, project: Project): Promise<string> {
  let folder = project.folder;
  const scripts = skimCommand(command).parts.flatMap(({ words }) => {
    if (words[0] === "cd" && words[1]) folder = resolve(folder, words[1]);
    return words.filter((word) => SCRIPT.test(word)).map((word) => resolve(folder, word));
  });
  const texts = await Promise.all(scripts.map((path) => readFile(path, "utf8").catch(() => "")));
  return [command.replaceAll("\\", ""), ...texts].join("\n").normalize();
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

  /** The documents that were last read, by their path. */
  let lastRead = new Map<string, { state: State; content: Buffer }>();
  const forgetRead = setTimeout(() => {
    lastRead = new Map();
  }, KEEP_READ_MS).unref();

  /** Reads the documents as they are before a command. */
  async function readDocuments(folder: string, states: ReadonlyMap<string, State>) {
    const read: typeof lastRead = new Map();
    let room = MOST_BYTES;
    for (const [name, state] of [...states].sort(([, a], [, b]) => sizeOf(a) - sizeOf(b))) {
      room -= sizeOf(state);
      if (room < 0) break;
      const path = join(folder, name);
      const known = lastRead.get(path);
      // If this fails, another program has locked the document, so the command can't write it either.
      const content = known?.state === state ? known.content : await readFile(path).catch(() => null);
      if (content) read.set(path, { state, content });
    }
    lastRead = read;
    forgetRead.refresh();
    return read;
  }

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
  async function isOfUser(path: string, state: State, content: Buffer, chatId?: string): Promise<boolean> {
    const isOld = path.includes(MADE_HERE) && dateOf(state) < since;
    if (states.has(state) || isOld) return false;
    // When the user takes back what a command has changed, this writes the document too.
    return chatId === undefined || !(await fileChanges.isAsReviewed(chatId, path, content));
  }

  async function beginCommand(
    project: Project,
    command: string,
    chatId?: string,
  ): Promise<() => Promise<string>> {
    const pathOf = (name: string) => join(project.folder, name);
    const began = Date.now();
    // In a repository, Git keeps the earlier versions of the user's documents.
    const isInRepository = (await findRoot(pathOf("any"))) !== undefined;
    const { states: before, hasOwn } = await readStates(project, !isInRepository);
    const [contents, text] = await Promise.all([
      readDocuments(project.folder, before),
      readWhole(command, project),
    ]);
    return async () => {
      const { states: after } = await readStates(project, hasOwn);
      // A document that the command has only renamed keeps its state.
      const [old, present] = [new Set(before.values()), new Set(after.values())];
      const changes = [...new Set([...before.keys(), ...after.keys()])].flatMap((name) => {
        const [was, is] = [before.get(name), after.get(name)];
        const content = was ? contents.get(pathOf(name))?.content : null;
        const isUnchanged = (was && present.has(was)) || (is && old.has(is));
        // Another agent has written the document while this command was running.
        const isOthers = is && states.has(is);
        return isUnchanged || isOthers || content === undefined ? [] : { name, was, is, before: content };
      });
      // A document that the command doesn't name was probably saved by the user in the meantime.
      const unnamed = changes.filter(({ name, is }) => is && !text.includes(parse(name).name.normalize()));
      const saved = new Set(unnamed.length <= MOST_SAVED ? unnamed : []);
      const savedStates = new Set([...saved].map(({ is }) => is));
      const kept: string[] = [];
      const putAside: string[] = [];
      for (const change of changes) {
        const { name, was, is, before } = change;
        if (!was || !is || !before || !(await isOfUser(pathOf(name), was, before, chatId))) continue;
        const version = await keepVersion(pathOf(name), before, dateOf(was));
        // Only the model knows whether the command has written such a document after all. The user isn't troubled.
        const isSaved = saved.has(change);
        if (!isSaved) tellUser(hostText("versionKept", { name: basename(name), version }));
        (isSaved ? putAside : kept).push(join(dirname(name), version));
      }
      noteStates([...present].filter((state) => !old.has(state) && !savedStates.has(state)));
      const writes = changes.filter((change) => !saved.has(change));
      // If there is a new commit, the changes are in it, or Git has switched to other versions of the documents.
      const isForReview = chatId && writes.length > 0 && writes.length <= MOST_REVIEWED;
      if (isForReview && !(await isOtherCommit(pathOf("any"), began)))
        await fileChanges
          .noteCommandWrites(
            chatId,
            writes.map(({ name, before }) => ({ filePath: pathOf(name), before })),
          )
          .catch((error: Error) => tellUser(error.message));
      const list = (names: string[]) =>
        names.map((name) => JSON.stringify(name.replaceAll(sep, "/"))).join(", ");
      return [
        kept.length > 0 &&
          `[The user had written or corrected what this command has changed. Their version is kept as ${list(kept)}. If the new one lacks anything of theirs, take it over from there.]`,
        saved.size > 0 &&
          `[Changed while this command ran: ${list([...saved].map(({ name }) => name))}. Unless the command writes that, the user has saved it: read it again before you rebuild it.]`,
        putAside.length > 0 &&
          `[If the command does write that, the user's version from before is in ${list(putAside)}.]`,
      ]
        .filter(Boolean)
        .join("\n");
    };
  }

  return {
    beginCommand: (project, command, chatId) =>
      inOrder(project.folder, async () => {
        const end = await beginCommand(project, command, chatId);
        return () => inOrder(project.folder, end);
      }),
    noteWrite(filePath) {
      const stats = statSync(filePath, { throwIfNoEntry: false });
      if (stats && (filePath.includes(MADE_HERE) || OWN_DOCUMENT.test(filePath)))
        noteStates([toState(stats)]);
    },
  };
}
