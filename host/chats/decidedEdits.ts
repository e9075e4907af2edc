import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { DecidedFile, DecidedFiles, FileDiffChanges, MessageDiffState } from "../../contract";
import { isSameEdit, mergeFileDiffs } from "../../contract/mergeFileDiffs";
import { createQueues } from "../async/inOrder";
import type { Project } from "../storage/knownProjects";
import { type Fields, hasShape } from "../storage/shapes";
import type { OpenChats } from "./openChats";

/**
 * When a model's reply edits files, the user can accept or revert each edit. This file stores the edits and
 * the user's decisions. Each decision is noted before its files are written. So if the program crashes while
 * it writes them, it can find out later which files were written, and record the decision for these.
 */

type Chats = Pick<OpenChats, "folder" | "sideRecords" | "seal">;
type StoredEdits = Record<string, MessageDiffState>;

const EDITS: Fields = { "*": { "fileDiffs?": [{ diffId: { "filepath?": "string" } }] } };

const inOrder = createQueues();

const placesOf = (chats: Pick<Chats, "folder">, project: Project, chatId: string) => {
  const folder = join(chats.folder(project, chatId).path, "records");
  return { edits: join(folder, "file-diffs.json"), underWay: join(folder, "decision-under-way.json") };
};

export const keepEdits = async (
  chats: Pick<Chats, "folder" | "sideRecords">,
  project: Project,
  chatId: string,
  changes: FileDiffChanges,
): Promise<true> =>
  chats.sideRecords.change(placesOf(chats, project, chatId).edits, (stored) =>
    mergeFileDiffs((hasShape(stored, EDITS) ? stored : {}) as StoredEdits, changes),
  );

export const readEdits = (chats: Chats, project: Project, chatId: string): Promise<StoredEdits> => {
  const { edits } = placesOf(chats, project, chatId);
  return inOrder(edits, async () => {
    await settleCutOff(chats, project, chatId);
    return readStored(chats, edits);
  });
};

/** A decision, as it's noted before its files are written. */
interface UnderWay extends Omit<DecidedFiles, "project" | "files"> {
  /** the hash of the file's new content: null if the file is deleted, undefined if it isn't changed */
  files: (Pick<DecidedFile, "filePath" | "edits"> & { hash?: string | null })[];
}

const hashOf = (content: string | Buffer | null) =>
  content === null ? null : createHash("sha256").update(content).digest("hex");

/** Called if a decision couldn't be noted. Nothing is lost then, since Vantre's window stores its decisions too. */
const leaveToWindow = () => {};

/**
 * Carries out a decision: writes the files that it changes, and records it. Returns an entry for each file: null, or
 * the error if the file couldn't be written.
 */
export const recordDecision = (
  chats: Chats,
  project: Project,
  decision: DecidedFiles,
  write: (file: DecidedFile) => Promise<void>,
): Promise<(string | null)[]> => {
  const { chatId, isEphemeral } = decision;
  const places = placesOf(chats, project, chatId);
  return inOrder(places.edits, async () => {
    if (!isEphemeral) await settleCutOff(chats, project, chatId);
    if (!isEphemeral && decision.files.some(({ write }) => write)) {
      const files = decision.files.map(({ filePath, write, edits }) => ({
        filePath,
        edits,
        hash: write && hashOf(write.content),
      }));
      const underWay: UnderWay = { ...decision, files };
      await chats.sideRecords.write(places.underWay, underWay, chats.seal(project)).catch(leaveToWindow);
    }
    const { [decision.messageId]: stored } = await readStored(chats, places.edits);
    const failures: (string | null)[] = [];
    for (const file of decision.files)
      failures.push(
        await Promise.resolve()
          .then(() => refuseOutdated(file, stored))
          .then(() => write(file))
          .then(
            () => null,
            (error) => String(error),
          ),
      );
    if (!isEphemeral) {
      const written = decision.files.filter((_file, place) => failures[place] === null);
      await record(chats, project, decision, written).catch(leaveToWindow);
    }
    return failures;
  });
};

/** Throws if another window has decided on these edits since the calling window read them. */
function refuseOutdated({ filePath, edits, known }: DecidedFile, stored?: MessageDiffState): void {
  for (const [place, edit] of edits.entries()) {
    const before = stored?.fileDiffs.find((diff) => isSameEdit(diff, edit));
    if (before && !isDeepStrictEqual({ ...before.currState }, { ...known[place] }))
      throw new Error(`Another window has decided on ${basename(filePath)} meanwhile.`);
  }
}

const readStored = async ({ sideRecords }: Pick<Chats, "sideRecords">, path: string): Promise<StoredEdits> =>
  ((await sideRecords.read(path, EDITS)) ?? {}) as StoredEdits;

async function record(
  chats: Chats,
  project: Project,
  { chatId, messageId, _actionStack }: Pick<DecidedFiles, "chatId" | "messageId" | "_actionStack">,
  written: readonly Pick<DecidedFile, "edits">[],
): Promise<void> {
  const fileDiffs = written.flatMap(({ edits }) => edits);
  if (fileDiffs.length) await keepEdits(chats, project, chatId, { [messageId]: { fileDiffs, _actionStack } });
  await chats.sideRecords.write(placesOf(chats, project, chatId).underWay, null);
}

/**
 * If the program crashed during a decision, this records the decision for all files that were already written. The
 * edits in the other files stay undecided.
 */
async function settleCutOff(chats: Chats, project: Project, chatId: string): Promise<void> {
  const { underWay } = placesOf(chats, project, chatId);
  const { value, isOwn } = await chats.sideRecords.readSealed(underWay, chats.seal(project));
  if (!value) return;
  const decision = value as UnderWay;
  const written: UnderWay["files"] = [];
  for (const file of isOwn ? decision.files : [])
    if (file.hash === undefined || hashOf(await readFile(file.filePath).catch(() => null)) === file.hash)
      written.push(file);
  await record(chats, project, { ...decision, chatId }, written);
}
