import { existsSync, type Stats, statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename, dirname, join, parse, relative, sep } from "node:path";
import { hostText } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { isOpenElsewhere, MADE_HERE, OWN_DOCUMENT, TEXT_DOCUMENT } from "../../disk/documents";
import { followLinks, isInside } from "../../disk/followLinks";
import { describeVersion, EARLIER_VERSIONS, keepVersion, versionsOf } from "../../disk/keepVersion";
import { inSteps } from "../../fileChanges/createRenames";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { isDocument } from "../../fileChanges/isDocument";
import { listChanges } from "../../fileChanges/listChanges";
import type { ReviewedChat } from "../../fileChanges/reviewedChat";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Threads } from "../../threads/threads";
import type { TellUser } from "../../windows/tellUser";
import { type ChangedFile, createChangedFiles, dateOf, type State, toState } from "./changedFiles";
import { findChangers } from "./findChangers";
import { watchMoves } from "./movedFiles";
import { readNamedFolders } from "./namedFolders";
import { followSavedTexts } from "./savedTexts";

/**
 * Agents change files with commands, and not only with their own tools. What a command has changed comes under review,
 * so that the user can take it back.
 *
 * Agents also make documents with scripts, which know nothing of what the user has written in them since, for example in
 * Word. So if a command overwrites that, the user's version is kept beside the document. The same goes for what another
 * chat has made, since two chats can choose the same name for different documents.
 */
export interface MadeDocuments {
  /**
   * Call this before a command of an agent starts, and the returned function when the command has ended. It returns a
   * text that tells the model what has happened to the user's documents, or "". Leave out `chatId` for a command that
   * runs in the background. It can run for days, so the files that change in the meantime don't come under review. If it's a
   * server, it runs until it's stopped, and all that has changed is the user's work.
   */
  beginCommand(project: Project, command: string, chatId?: string): Promise<EndCommand>;
  /**
   * Lets an agent's tool write a whole text anew, or delete much of it. If an agent had made the text and the user has
   * written in it since, their version is kept too.
   */
  writeOver<T>(file: { chatId: string; filePath: string }, write: () => Promise<T>): Promise<T>;
  /**
   * Whether an agent had made the text and the user has written in it, but `writeOver` keeps no version of that, since the
   * text lies in a repository. What the user hasn't committed yet is nowhere else.
   */
  holdsUnkept(filePath: string): Promise<boolean>;
  /**
   * `findOthers` is called before each command of a chat. Files for which the returned function returns true never count
   * as changed by that command.
   */
  leaveOut(findOthers: FindOthers): void;
  /** Returns the ids of the chats whose agents are known to have made the document, or documents in the folder. */
  makersOf(path: string): Promise<Set<string>>;
}

type EndCommand = (wasStopped?: boolean) => Promise<string>;
type FindOthers = (chatId?: string) => (path: string) => boolean;

/** Who has made a document. */
interface Making {
  /** the agent's chat, or "" if that isn't known */
  chatId: string;
  /** where the document was then; "" for old ones */
  path: string;
}

interface RunningCommand {
  /** Notes what the command has changed in files that somebody else is about to write. */
  noteSoFar(paths: ReadonlySet<string>, writers: readonly string[]): Promise<void>;
  /** See `followSavedTexts`. */
  willBeShown(path: string): Promise<void>;
}

const WEB_PAGE = /\.html?$/i;
const MOST_STATES = 2000;
const JUST_NOW_MS = 1500;
/** Matches a command that puts changes away, to bring them back later. */
const STASHES = /\bgit stash\b/;

/** The name of a version ends like this if another chat has made it. */
const OF_CHAT = " (other chat)";

async function findDocuments(files: readonly ChangedFile[]): Promise<Set<ChangedFile>> {
  const roots = new Map<string, Promise<string | undefined>>();
  const documents = new Set<ChangedFile>();
  for (const file of files) if (await isDocument(file.filePath, roots)) documents.add(file);
  return documents;
}

/** Lists the files in which somebody else has changed the chat's own lines since it last wrote them. */
const listRewritten = async ({ snapshots }: ReviewedChat) =>
  snapshots.rows.flatMap(({ own, othersLines, filePath }) => (own && othersLines ? filePath : []));

/** Lists the files that are under review and differ from what they were before the chat. */
const listDifferent = async (chat: ReviewedChat) =>
  (await listChanges(chat)).entries.flatMap(({ completed, filePath }) => (completed ? [] : filePath));

export async function openMadeDocuments(
  dataDir: string,
  tellUser: TellUser,
  fileChanges: Pick<FileChanges, "followWrites" | "noteCommandWrites" | "review" | "writeForUser">,
  threads: Threads,
): Promise<MadeDocuments> {
  const path = join(dataDir, "made-documents.json");
  const stored = await readRecordFile(path, tellUser, { "since?": "number", "states?": ["string"] });
  /** The states in which agents have left documents since then. Older documents count as theirs too. */
  const states = new Map<State, Making>(
    ((stored.states as string[] | undefined) ?? []).map((line) => {
      const [date, size, chatId = "", ...path] = line.split(" ");
      return [`${date} ${size}`, { chatId, path: path.join(" ") }];
    }),
  );
  let since = (stored.since as number | undefined) ?? Date.now();
  const save = createSaver(path, () =>
    JSON.stringify({
      since,
      states: [...states].map(([state, { chatId, path }]) => `${state} ${chatId} ${path}`),
    }),
  );
  const inOrder = createQueues();
  const watchFiles = createChangedFiles(threads);
  let findOthers: FindOthers = () => () => false;

  function noteStates(left: [State, Making][]): void {
    if (left.length === 0) return;
    for (const [state, making] of left) states.set(state, making);
    for (const state of [...states.keys()].slice(0, -MOST_STATES)) {
      states.delete(state);
      since = Math.max(since, dateOf(state));
    }
    save().catch((error: Error) => tellUser(error.message));
  }

  /** Whether the document holds what the user has written or corrected since an agent last made it. */
  function isOfUser(path: string, state: State): boolean {
    const isOld = path.includes(MADE_HERE) && dateOf(state) < since;
    return !states.has(state) && !isOld;
  }

  /** Whether an agent had made the text, and the user has written in it. */
  function isCorrected(path: string, stats: Stats): boolean {
    const isMade = path.includes(MADE_HERE) || [...states.values()].some((making) => making.path === path);
    return isMade && OWN_DOCUMENT.test(path) && isOfUser(path, toState(stats));
  }

  const running = new Set<RunningCommand>();
  fileChanges.followWrites({
    async othersWrite(paths, writers) {
      for (const { noteSoFar } of running) await noteSoFar(paths, writers);
    },
    willBeShown: async (path) => {
      await Promise.all(Array.from(running, (command) => command.willBeShown(path)));
    },
    rewritten({ chatId, filePath }, before) {
      if (!filePath.includes(MADE_HERE) && !OWN_DOCUMENT.test(filePath)) return;
      // An edit leaves the rest of the document as it was, so what the user has written there is still theirs.
      if (before && isOfUser(filePath, toState(before))) return;
      const stats = statSync(filePath, { throwIfNoEntry: false });
      if (stats) noteStates([[toState(stats), { chatId, path: filePath }]]);
    },
  });

  async function beginCommand(project: Project, command: string, chatId?: string): Promise<EndCommand> {
    const folder = await followLinks(project.folder);
    const findMoved = watchMoves(command, folder);
    const named = await readNamedFolders(command, folder);
    const { isNamed } = named;
    const { findChanges, endFollowing } = await watchFiles(
      folder,
      named,
      findOthers(chatId),
      chatId !== undefined,
    );
    const savedTexts = followSavedTexts(fileChanges, threads);
    /**
     * Notes what the command has changed so far in files that the user or another chat is about to write. Otherwise it
     * would pass for their work.
     */
    async function noteSoFar(paths: ReadonlySet<string>, writers: readonly string[]): Promise<void> {
      if (!writers.length && !STASHES.test(command))
        for (const path of paths) await savedTexts.willBeSaved(path);
      if (!chatId || writers.includes(chatId) || ![...paths].some((path) => isInside(path, folder))) return;
      const { files } = await findChanges(paths);
      const own = files.filter(({ isItsWork }) => isItsWork);
      if (own.length > 0) await fileChanges.noteCommandWrites(chatId, own, [], "unknown");
    }
    const asRunning: RunningCommand = {
      noteSoFar,
      // While a server runs in the background, others change files, and nobody should wait for it.
      willBeShown: async (path) => {
        if (chatId || isNamed(path)) await savedTexts.willBeShown(path);
      },
    };
    running.add(asRunning);

    /** What the user is told of: documents of theirs that the command has changed, and the versions from before. */
    const notices: { text: string; path: string }[] = [];
    function noteVersion(filePath: string, version: string): string {
      const kept = describeVersion(filePath, version);
      const text = hostText(existsSync(filePath) ? "versionKept" : "deletedKept", kept);
      notices.push({ text, path: kept.path });
      return kept.path;
    }
    /** Keeps what the user or another chat has written. Returns the version's path if there is anything to keep. */
    async function keepOthers({ filePath, was, before }: ChangedFile, mayBeSaved: boolean) {
      if (!was || !before) return;
      // A program that builds a website writes hundreds of pages, which the command doesn't name.
      if (WEB_PAGE.test(filePath) && !filePath.includes(MADE_HERE) && !isNamed(filePath)) return;
      const isUsers = isOfUser(filePath, was);
      // Once the user has worked on a document, their work can also be in what agents have written since.
      const made = states.get(was);
      // If they have renamed it in another program, its versions still lie where it was.
      const versions = await Promise.all([filePath, made?.path || filePath].map(versionsOf));
      const holdsUsers = isUsers || versions.flat().length > 0;
      const isOfChat = !holdsUsers && chatId && (made?.chatId || chatId) !== chatId;
      if (!holdsUsers && !isOfChat) return;
      const version = await keepVersion(filePath, before, dateOf(was), isOfChat ? OF_CHAT : "");
      // If the user may have saved the document, only the model can know whether the command has written it after all.
      return isUsers && !mayBeSaved ? noteVersion(filePath, version) : join(dirname(filePath), version);
    }

    /** If the command has moved documents of the same name into one folder, keeps those that another has replaced. */
    async function keepReplaced(documents: ReadonlySet<ChangedFile>): Promise<string[]> {
      const gone = [...documents].filter(({ is }) => !is);
      const places = new Map([...documents].map(({ filePath, is }) => [is, filePath]));
      const moved = new Set(gone.map(({ was }) => basename((was && places.get(was)) ?? "")));
      const versions: string[] = [];
      for (const { filePath, was, before } of gone)
        if (was && before && !places.has(was) && moved.has(basename(filePath)))
          versions.push(join(dirname(filePath), await keepVersion(filePath, before, dateOf(was))));
      return versions;
    }

    const began = Date.now();
    return async (wasStopped = false) => {
      const tookMs = Date.now() - began;
      // While a command runs in the background, the user may also have taken back what they had saved, for example with Git.
      const lost = await savedTexts.putBack(chatId ? 0 : began + tookMs - JUST_NOW_MS);
      running.delete(asRunning);
      endFollowing();
      if (wasStopped && !chatId) return "";
      const { files, renamed, source } = await findChanges();
      const open: ChangedFile[] = [];
      for (const file of files)
        if (OWN_DOCUMENT.test(file.filePath) && (await isOpenElsewhere(file.filePath))) open.push(file);
      // A script that writes a document mostly ends at once after that.
      const isEarlier = ({ is }: ChangedFile) => is && dateOf(is) < began + tookMs - JUST_NOW_MS;
      const changers = findChangers(files, tookMs, named, new Set(open.filter(isEarlier)));
      /** Files that the user may have saved in the meantime. */
      const saved = new Set(files.filter((file) => changers.get(file) !== "command"));
      // A new document can only have been opened after the command had made it.
      const changedWhileOpen = open.filter((file) => file.was && !saved.has(file));
      const kept: string[] = [];
      const ofChats: string[] = [];
      const putAside: string[] = [];
      const documents = await findDocuments(files);
      const reviewed = files.filter((file) => {
        const { filePath, before } = file;
        if (!file.isItsWork || changers.get(file) === "user") return false;
        // Elsewhere, the user can have downloaded a new file meanwhile, or the command has updated another repository.
        return isInside(filePath, folder) || isNamed(filePath) || (before && documents.has(file));
      });
      const replaced = await keepReplaced(documents);
      // Texts that no agent has made stay the user's, whatever changes in them.
      const made = new Set([...states.values()].map(({ path }) => path));
      const isOwnText = ({ filePath, was }: ChangedFile) =>
        was && TEXT_DOCUMENT.test(filePath) && !made.has(filePath);
      const ownTexts = new Set(chatId ? reviewed.filter(isOwnText) : []);
      const rewritten = chatId && ownTexts.size ? await fileChanges.review(chatId, listRewritten) : [];
      const present = new Set(files.map(({ is }) => is));
      /** Whether nothing of the user's can get lost, so that no version must be kept. */
      function isSafe(file: ChangedFile): boolean {
        const { filePath, was, is } = file;
        // The review brings back the user's own texts, except for what they wrote in place of the chat's changes.
        if (is) return ownTexts.has(file) && !rewritten.includes(filePath);
        // Not every deletion comes under review. So what the user has corrected in an agent's document is kept here too.
        const isGone = was && !present.has(was) && made.has(filePath);
        return !isGone || !isOfUser(filePath, was);
      }
      const between: string[] = [];
      for (const { filePath, text } of lost)
        between.push(noteVersion(filePath, await keepVersion(filePath, Buffer.from(text), Date.now())));
      for (const file of documents) {
        for (const { state, content } of file.between) {
          const version = await keepVersion(file.filePath, content, dateOf(state));
          between.push(noteVersion(file.filePath, version));
        }
        if (isSafe(file)) continue;
        const version = await keepOthers(file, saved.has(file));
        if (!version) continue;
        if (saved.has(file)) putAside.push(version);
        else (parse(version).name.endsWith(OF_CHAT) ? ofChats : kept).push(version);
      }
      const [notice] = notices;
      if (notice) {
        const several = { number: notices.length, folder: EARLIER_VERSIONS };
        tellUser(
          notices.length > 1 ? hostText("versionsKept", several) : notice.text,
          undefined,
          notice.path,
        );
      }
      const writes = files.filter((file) => !saved.has(file));
      const old = new Set(files.map(({ was }) => was));
      noteStates(
        writes.flatMap((file): [State, Making][] => {
          const { filePath: path, is } = file;
          if (!is || !documents.has(file) || ownTexts.has(file)) return [];
          // A document that the command has only renamed keeps its state, and is still of those who made it.
          const maker = old.has(is) ? states.get(is)?.chatId : (chatId ?? "");
          return maker === undefined ? [] : [[is, { chatId: maker, path }]];
        }),
      );
      const noted = reviewed.map((file) => ({ ...file, mayBeUsers: saved.has(file) || undefined }));
      const moved = inSteps([...findMoved(), ...renamed]);
      if (chatId)
        await fileChanges
          .noteCommandWrites(chatId, noted, moved, source)
          .catch((error: Error) => tellUser(error.message));
      // What is still different after a command such as `git checkout FILE` had been there before the chat.
      const cleaned = chatId ? files.filter((file) => file.isAsCommitted && file.isItsWork) : [];
      const stillDiffer =
        chatId && cleaned.length ? await fileChanges.review(chatId, listDifferent).catch(() => []) : [];
      const thrownAway = cleaned.flatMap(({ filePath }) => (stillDiffer.includes(filePath) ? filePath : []));
      if (thrownAway.length > 0)
        tellUser(hostText("thrownAway", { files: thrownAway.map((path) => basename(path)).join(", ") }));
      const nameOf = (path: string) => (isInside(path, folder) ? relative(folder, path) : path);
      const list = (paths: string[]) =>
        paths.map((path) => JSON.stringify(nameOf(path).replaceAll(sep, "/"))).join(", ");
      return [
        thrownAway.length > 0 &&
          `[This command has also thrown away what the user had written in ${list(thrownAway)} and not committed. Write that anew if you know it. Otherwise tell the user that the review can bring it back until their next commit.]`,
        kept.length > 0 &&
          `[The user had written or corrected what this command has changed. The version from before is kept as ${list(kept)}. If the new one lacks anything of theirs, take it over from there. Scripts that read subfolders must skip "Earlier versions".]`,
        ofChats.length > 0 &&
          `[Another chat had made what this command has changed. The version from before is kept as ${list(ofChats)}. If that is a different document, put it back and give yours a name of its own.]`,
        replaced.length > 0 &&
          `[This command has moved documents with the same name over one another. Those that were replaced are kept as ${list(replaced)}. Move them too, each under a name of its own.]`,
        changedWhileOpen.length > 0 &&
          `[The user still has ${list(changedWhileOpen.map(({ filePath }) => filePath))} open in another program. Saving there undoes what this command has done with it. Tell them, and ask them to close it. Then check whether you must do it again.]`,
        saved.size > 0 &&
          `[Changed while this command ran: ${list([...saved].map(({ filePath }) => filePath))}. Unless the command writes that, the user has saved it: read it again before you rebuild it.]`,
        putAside.length > 0 &&
          `[If the command does write that, the user's version from before is in ${list(putAside)}.]`,
        between.length > 0 &&
          `[Saved while this command ran, and then written over by it: ${list(between)}. Unless the command had saved that itself, it's the user's work: take it over from there.]`,
      ]
        .filter(Boolean)
        .join("\n");
    };
  }

  return {
    beginCommand: (project, command, chatId) =>
      inOrder(project.folder, async () => {
        const end = await beginCommand(project, command, chatId);
        return (wasStopped) => inOrder(project.folder, () => end(wasStopped));
      }),
    async writeOver({ chatId, filePath }, write) {
      const stats = statSync(filePath, { throwIfNoEntry: false });
      if (!stats || !isCorrected(filePath, stats) || !(await isDocument(filePath))) return write();
      const before = await readFile(filePath);
      const result = await write();
      const kept = describeVersion(filePath, await keepVersion(filePath, before, stats.mtimeMs));
      tellUser(hostText("versionKept", kept), undefined, kept.path);
      noteStates([[toState(statSync(filePath)), { chatId, path: filePath }]]);
      return result;
    },
    async holdsUnkept(filePath) {
      const stats = statSync(filePath, { throwIfNoEntry: false });
      return stats !== undefined && isCorrected(filePath, stats) && !(await isDocument(filePath));
    },
    leaveOut: (given) => {
      findOthers = given;
    },
    async makersOf(path) {
      const place = await followLinks(path);
      const stats = statSync(path, { throwIfNoEntry: false });
      const present = stats && toState(stats);
      // A document that the user has corrected is known by its place, and one that they have renamed by its state.
      const makings = [...states].filter(([state, made]) => state === present || isInside(made.path, place));
      return new Set(makings.flatMap(([, { chatId }]) => chatId || []));
    },
  };
}
