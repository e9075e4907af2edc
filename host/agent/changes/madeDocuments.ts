import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { hostText } from "../../../contract";
import { MADE_HERE, OWN_DOCUMENT, TEXT_DOCUMENT } from "../../disk/documents";
import { followLinks, isInside } from "../../disk/followLinks";
import { keepVersion } from "../../disk/keepVersion";
import { statsOf } from "../../disk/statsOf";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { isDocument } from "../../fileChanges/keepUsersVersion";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import type { TellUser } from "../../windows/tellUser";
import type { FoundChange } from "./findChangers";
import { dateOf, type State, toState } from "./scanFiles";

/** Who has made a document. */
interface Making {
  /** the agent's chat, or "" if that isn't known */
  chatId: string;
  /** where the document was then; "" for old ones */
  path: string;
}

export type MadeDocuments = Awaited<ReturnType<typeof openMadeDocuments>>;

const MOST_STATES = 2000;

/**
 * Remembers which agents have made documents, and in which state they have left them. Whatever differs from that is the
 * user's work.
 */
export async function openMadeDocuments(
  dataDir: string,
  tellUser: TellUser,
  fileChanges: Pick<FileChanges, "followWrites">,
) {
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
  const toLine = ([state, { chatId, path }]: [State, Making]) => `${state} ${chatId} ${path}`;
  const save = createSaver(path, () => JSON.stringify({ since, states: Array.from(states, toLine) }));

  /** Returns where agents have made documents, as far as is known. */
  const madePaths = (): ReadonlySet<string> => new Set(Array.from(states.values(), ({ path }) => path));

  /** Whether the document holds what the user has written or corrected since an agent last made it. */
  function isOfUser(path: string, state: State): boolean {
    const isOld = path.includes(MADE_HERE) && dateOf(state) < since;
    return !states.has(state) && !isOld;
  }

  function note(left: readonly [State, Making][]): void {
    if (left.length === 0) return;
    for (const [state, making] of left) states.set(state, making);
    for (const state of [...states.keys()].slice(0, -MOST_STATES)) {
      states.delete(state);
      since = Math.max(since, dateOf(state));
    }
    save().catch((error: Error) => tellUser(error.message));
  }

  function noteTool(chatId: string, path: string): void {
    const stats = statsOf(path);
    if (stats) note([[toState(stats), { chatId, path }]]);
  }
  fileChanges.followWrites({
    rewritten({ chatId, filePath }, before) {
      if (!filePath.includes(MADE_HERE) && !OWN_DOCUMENT.test(filePath)) return;
      // An edit leaves the rest of the document as it was, so what the user has written there is still theirs.
      if (!before || !isOfUser(filePath, toState(before))) noteTool(chatId, filePath);
    },
  });

  /** Whether an agent had made the text, and the user has written in it. */
  function isCorrected(path: string): boolean {
    const stats = statsOf(path);
    if (!stats || !OWN_DOCUMENT.test(path) || !isOfUser(path, toState(stats))) return false;
    return path.includes(MADE_HERE) || madePaths().has(path);
  }

  return {
    madePaths,
    isOfUser,
    /** Returns who has left a document in this state. */
    makingOf: (state: State): Making | undefined => states.get(state),
    /** Finds texts that no agent has made. They stay the user's, whatever a command changes in them. */
    ownTextsAmong(changed: readonly FoundChange[]): FoundChange[] {
      const made = madePaths();
      const texts = changed.filter(({ filePath, was, is }) => was && is && TEXT_DOCUMENT.test(filePath));
      return texts.filter(({ filePath }) => !made.has(filePath));
    },
    /** Notes what a command has made, apart from the user's own texts. */
    noteCommand(files: readonly FoundChange[], ownTexts: readonly FoundChange[], chatId = ""): void {
      const old = new Set(files.map(({ was }) => was));
      const left = files.flatMap((file): [State, Making][] => {
        const { is, filePath: path } = file;
        if (!is || !file.isDocument || file.changer !== "command" || ownTexts.includes(file)) return [];
        // A document that the command has only renamed keeps its state, and is still of those who made it.
        const maker = old.has(is) ? states.get(is)?.chatId : chatId;
        return maker === undefined ? [] : [[is, { chatId: maker, path }]];
      });
      note(left);
    },
    /**
     * Lets an agent's tool write a whole text anew, or delete much of it. If an agent had made the text and the user has
     * written in it since, their version is kept too.
     */
    async writeOver<T>(
      { chatId, filePath }: { chatId: string; filePath: string },
      write: () => Promise<T>,
    ): Promise<T> {
      if (!isCorrected(filePath) || !(await isDocument(filePath))) return write();
      const [before, { mtimeMs }] = await Promise.all([readFile(filePath), stat(filePath)]);
      const result = await write();
      const kept = await keepVersion(filePath, before, mtimeMs);
      tellUser(hostText("versionKept", kept), undefined, kept.path);
      noteTool(chatId, filePath);
      return result;
    },
    /**
     * Whether an agent had made the text and the user has written in it, but `writeOver` keeps no version of that, since the
     * text lies in a repository. What the user hasn't committed yet is nowhere else.
     */
    holdsUnkept: async (path: string): Promise<boolean> => isCorrected(path) && !(await isDocument(path)),
    /** Returns the ids of the chats whose agents are known to have made the document, or documents in the folder. */
    async makersOf(path: string): Promise<Set<string>> {
      const place = await followLinks(path);
      const stats = statsOf(path);
      const present = stats && toState(stats);
      // A document that the user has corrected is known by its place, and one that they have renamed by its state.
      const makings = [...states].filter(([state, made]) => state === present || isInside(made.path, place));
      return new Set(makings.flatMap(([, { chatId }]) => chatId || []));
    },
  };
}
