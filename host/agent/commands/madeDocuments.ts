import { statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename, dirname, join, parse, relative, resolve, sep } from "node:path";
import { hostText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { followLinks } from "../../disk/followLinks";
import { hasVersion, keepVersion } from "../../disk/keepVersion";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { findRoot } from "../../fileChanges/takeUpCommits";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import { type ChangedFile, createChangedFiles, MADE_HERE, type State, toState } from "./changedFiles";
import { watchMoves } from "./movedFiles";
import { skimCommand } from "./skimCommand";

/**
 * Agents change files with commands, and not only with their own tools. What a command has changed comes under review,
 * so that the user can take it back.
 *
 * Agents also make documents with scripts, which know nothing of what the user has written in them since, for example in
 * Word. So if a command overwrites that, the user's version is kept beside the document.
 */
export interface MadeDocuments {
  /**
   * Call this before a command of an agent starts, and the returned function when the command has ended. It returns a
   * text that tells the model what has happened to the user's documents, or "". Leave out `chatId` for a command that
   * runs in the background. It can run for days, so the files that change in the meantime don't come under review.
   */
  beginCommand(project: Project, command: string, chatId?: string): Promise<() => Promise<string>>;
  /** Call this when an agent has written a file without a command. Otherwise it would count as the user's work. */
  noteWrite(filePath: string): void;
}

/** The user's own documents lie anywhere in the project's folder. */
const OWN_DOCUMENT = /\.(docx?|docm|odt|rtf|xlsx?|xlsm|ods|csv|tsv|pptx?|odp|pdf|md|txt)$/i;
/** In a repository, texts are part of the program, and the review is enough for them. */
const TEXT = /\.(csv|tsv|md|txt)$/i;
const SCRIPT = /\.(py|[cm]?[jt]s|sh|rb|ps1)$/i;
const MOST_STATES = 2000;
/** A command that took no longer has made all changes itself. */
const MOMENT_MS = 3000;
/** Programs write several files within this time, and a user saves one after another. */
const AT_ONCE_MS = 1000;

const dateOf = (state: State): number => Number.parseInt(state, 10);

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
  const watchFiles = createChangedFiles();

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
    const folder = await followLinks(project.folder);
    const isInRepository = (await findRoot(join(folder, "any"))) !== undefined;
    const isDocument = (path: string) =>
      path.includes(MADE_HERE) || (OWN_DOCUMENT.test(path) && !(isInRepository && TEXT.test(path)));
    const findMoved = watchMoves(command, folder);
    const [findChanges, text] = await Promise.all([watchFiles(folder), readWhole(command, project)]);

    /** Keeps what the user has written. Returns the version's path if there is anything to keep. */
    async function keepUsers({ filePath, was, is, before }: ChangedFile, isSaved: boolean) {
      if (!was || !is || !before || !isDocument(filePath)) return;
      const isUsers = await isOfUser(filePath, was, before, chatId);
      // Once the user has worked on a document, their work can also be in what agents have written since.
      if (!isUsers && !(await hasVersion(filePath))) return;
      const version = await keepVersion(filePath, before, dateOf(was));
      // Only the model knows whether the command has written such a document after all. The user isn't troubled.
      if (isUsers && !isSaved) tellUser(hostText("versionKept", { name: basename(filePath), version }));
      return join(dirname(filePath), version);
    }

    const began = Date.now();
    return async () => {
      const tookLong = Date.now() - began > MOMENT_MS;
      const { files, isOwnWork } = await findChanges();
      const dates = files.flatMap(({ is }) => (is ? dateOf(is) : []));
      const isAlone = (is: State) =>
        dates.filter((date) => Math.abs(date - dateOf(is)) < AT_ONCE_MS).length === 1;
      // If the command doesn't name such a file, the user has probably saved it in the meantime.
      const saved = new Set(
        files.filter(
          ({ filePath, is }) =>
            tookLong && is && isAlone(is) && !text.includes(parse(filePath).name.normalize()),
        ),
      );
      const kept: string[] = [];
      const putAside: string[] = [];
      for (const file of files) {
        const version = await keepUsers(file, saved.has(file));
        if (version) (saved.has(file) ? putAside : kept).push(version);
      }
      const writes = files.filter((file) => !saved.has(file));
      // A document that the command has only renamed keeps its state.
      const old = new Set(files.map(({ was }) => was));
      noteStates(
        writes.flatMap(({ filePath, is }) => (is && !old.has(is) && isDocument(filePath) ? is : [])),
      );
      if (chatId)
        await fileChanges
          .noteCommandWrites(chatId, isOwnWork ? writes : [], findMoved())
          .catch((error: Error) => tellUser(error.message));
      const list = (paths: string[]) =>
        paths.map((path) => JSON.stringify(relative(folder, path).replaceAll(sep, "/"))).join(", ");
      return [
        kept.length > 0 &&
          `[The user had written or corrected what this command has changed. The version from before is kept as ${list(kept)}. If the new one lacks anything of theirs, take it over from there.]`,
        saved.size > 0 &&
          `[Changed while this command ran: ${list([...saved].map(({ filePath }) => filePath))}. Unless the command writes that, the user has saved it: read it again before you rebuild it.]`,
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
