/**
 * Agents change files with commands, and not only with their own tools. What a command has changed comes under review, so
 * that the user can take it back. But a script knows nothing of what the user has written in a document, or another chat,
 * which can choose the same name. So what a command overwrites of that is also kept beside the document.
 *
 * - Before a command, `namedFolders.ts` reads which places it names, `scanFiles.ts` lists the files that it may change, and
 *   `readBefore.ts` reads them.
 * - While it runs, `savedTexts.ts` follows what the user saves in Vantre, and `savedDocuments.ts` what they save in an
 *   office program.
 * - When it has ended, `changedFiles.ts` finds out what has changed, and `findChangers.ts` whose work that is.
 *   `keepLostWork.ts` then keeps what would be lost.
 * - `madeDocuments.ts` remembers how agents have left the documents that they made. What differs from that is the user's
 *   work.
 */

import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { hostText, lastReplyOf } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import { followLinks, isInside } from "../../disk/followLinks";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { listChanges } from "../../fileChanges/listChanges";
import { hashOfBytes } from "../../fileChanges/readContent";
import type { Project } from "../../storage/knownProjects";
import type { Threads } from "../../threads/threads";
import type { TellUser } from "../../windows/tellUser";
import { createChangedFiles } from "./changedFiles";
import { describeForModel } from "./describeForModel";
import { type FoundChange, findChangers } from "./findChangers";
import { keepLostWork } from "./keepLostWork";
import { openMadeDocuments } from "./madeDocuments";
import { readNamedFolders } from "./namedFolders";
import { followSavedDocuments } from "./savedDocuments";
import { followSavedTexts } from "./savedTexts";

export type CommandChanges = Awaited<ReturnType<typeof openCommandChanges>>;

export async function openCommandChanges(
  dataDir: string,
  tellUser: TellUser,
  fileChanges: Pick<FileChanges, "followWrites" | "noteCommandWrites" | "review" | "writeForUser">,
  threads: Threads,
) {
  const madeDocuments = await openMadeDocuments(dataDir, tellUser, fileChanges);
  const inOrder = createQueues();
  /** Chats whose user knows that the review doesn't take everything. */
  const toldOfTooMuch = new Set<string>();
  const watchFiles = createChangedFiles(threads);
  /** Files have a second name here while a command may move others over them, and after a crash until the next start. */
  const heldDir = join(dataDir, "held-files");
  await rm(heldDir, { recursive: true, force: true }).catch(() => {});
  let findOthers = (_chatId?: string) => (_path: string) => false;

  /** Finds the texts that the review brings back whole, since the user has written nothing in place of the chat's changes. */
  async function findRestorable(
    chatId: string,
    texts: readonly FoundChange[],
  ): Promise<readonly FoundChange[]> {
    if (texts.length === 0) return texts;
    const rows = await fileChanges.review(chatId, async ({ snapshots }) => snapshots.rows);
    const rewritten = rows.flatMap(({ own, othersLines, filePath }) => (own && othersLines ? filePath : []));
    return texts.filter(({ filePath }) => !rewritten.includes(filePath));
  }

  /** Finds files in which the command has thrown away uncommitted changes from before the chat. */
  async function findThrownAway(chatId: string, files: readonly FoundChange[]): Promise<string[]> {
    const discarded = files.filter(({ isDiscarded }) => isDiscarded);
    if (discarded.length === 0) return [];
    const { entries } = await fileChanges.review(chatId, listChanges).catch(() => ({ entries: [] }));
    // The others are now as they were then.
    const different = entries.flatMap(({ completed, filePath }) => (completed ? [] : filePath));
    const reviews = [chatId, lastReplyOf(chatId)].map((id) =>
      fileChanges.review(id, async ({ snapshots }) => snapshots.rows).catch(() => []),
    );
    const rows = (await Promise.all(reviews)).flat();
    // What the user has reverted isn't their own work, and the chat may make the same change again.
    const isReverted = ({ filePath, before }: FoundChange) => {
      const hash = before && hashOfBytes(before);
      return rows.some((row) => row.reverted && row.filePath === filePath && row.lastSeen === hash);
    };
    return discarded.flatMap((file) =>
      different.includes(file.filePath) && !isReverted(file) ? file.filePath : [],
    );
  }

  async function beginCommand(projectFolder: string, command: string, chatId?: string) {
    const folder = await followLinks(projectFolder);
    const named = await readNamedFolders(command, folder);
    // A server can run for days. If files were held, those that the user deletes meanwhile would still take their space, and
    // looking for saves costs a little.
    const watched = await watchFiles(command, folder, named, findOthers(chatId), chatId && heldDir);
    const findLostSaves = chatId ? followSavedDocuments(watched.contents) : undefined;
    const savedTexts = followSavedTexts(fileChanges, threads);
    const endFollowing = fileChanges.followWrites({
      async othersWrite(paths, writers) {
        // `git stash` takes away what the user has saved, and brings it back later.
        if (!writers.length && !/\bgit stash\b/.test(command))
          for (const path of paths) await savedTexts.willBeSaved(path);
        if (!chatId || writers.includes(chatId) || ![...paths].some((path) => isInside(path, folder))) return;
        // What the command has changed so far in these files would otherwise pass for the others' work.
        const { files } = await watched.findChanges(paths);
        const own = files.filter(({ isItsWork }) => isItsWork);
        if (own.length > 0) await fileChanges.noteCommandWrites(chatId, own, [], "unknown");
      },
      async willBeShown(path) {
        // While a server runs in the background, others change files, and nobody should wait for it.
        if (chatId || named.isNamed(path)) await savedTexts.willBeShown(path);
      },
    });
    const began = Date.now();

    return async (wasStopped = false) => {
      const ended = Date.now();
      const lostTexts = await savedTexts.putBack(!chatId);
      endFollowing();
      watched.endFollowing();
      if (wasStopped && !chatId) return "";

      const { files: changed, renamed, source, replaced, isTooMuch } = await watched.findChanges();
      const files = await findChangers(changed, folder, { began, ended }, named);
      const reviewed = chatId ? files.filter(({ isForReview }) => isForReview) : [];
      const ownTexts = madeDocuments.ownTextsAmong(reviewed);
      const restorable = chatId ? await findRestorable(chatId, ownTexts) : [];
      const about = { madeDocuments, tellUser, isNamed: named.isNamed, replaced, chatId, restorable };
      const lostSaves = [...lostTexts, ...(findLostSaves?.(changed) ?? [])];
      const notes = await keepLostWork(files, lostSaves, about).finally(watched.letGo);
      madeDocuments.noteCommand(files, ownTexts, chatId);
      for (const { filePath: path, isOpen, before, changer } of files) {
        if (changer !== "command") notes.push(["perhapsUsers", path]);
        // A new document can only have been opened after the command had made it.
        else if (isOpen && before) notes.push(["stillOpen", path]);
      }
      if (!chatId) return describeForModel(notes, folder);
      if (isTooMuch) {
        notes.push(["tooMuch", folder]);
        if (!toldOfTooMuch.has(chatId)) tellUser(hostText("tooMuchChanged"));
        toldOfTooMuch.add(chatId);
      }

      const writes = reviewed.map((file) => ({ ...file, mayBeUsers: file.changer === "either" }));
      await fileChanges
        .noteCommandWrites(chatId, writes, renamed, source)
        .catch((error: Error) => tellUser(error.message));
      const thrownAway = await findThrownAway(chatId, files);
      for (const path of thrownAway) notes.push(["thrownAway", path]);
      if (thrownAway.length > 0)
        tellUser(hostText("thrownAway", { files: thrownAway.map((path) => basename(path)).join(", ") }));
      return describeForModel(notes, folder);
    };
  }

  return {
    madeDocuments,
    /**
     * Call this before a command of an agent starts, and the returned function when the command has ended. It returns a
     * text that tells the model what has happened to the user's documents, or "". Leave out `chatId` for a command that
     * runs in the background. It can run for days, so the files that change in the meantime don't come under review. If
     * it's a server, it runs until it's stopped, and all that has changed is the user's work.
     */
    beginCommand: ({ folder }: Project, command: string, chatId?: string) =>
      inOrder(folder, async () => {
        const end = await beginCommand(folder, command, chatId);
        return (wasStopped?: boolean) => inOrder(folder, () => end(wasStopped));
      }),
    /**
     * `find` is called before each command of a chat. Files for which the returned function returns true never count as
     * changed by that command.
     */
    leaveOut: (find: typeof findOthers): void => {
      findOthers = find;
    },
  };
}
