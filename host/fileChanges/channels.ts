/*
 * Routes each request to a review of the chat and hands back what that gives. Simple lookups and
 * notes go through `review`, while reverting, marking and writing reviewed files go through
 * `decide`. Undoing goes through `undoAny`, which also reaches the reverts made in the review of
 * the last reply. Decisions on edits take their own path through `recordDecision`, after which the
 * other pages are told. The only thing set up here is the page watches, which requests start and
 * stop.
 */
import type { RequestHandlers } from "../channels";
import { recordDecision } from "../chats/decidedEdits";
import type { OpenChats } from "../chats/openChats";
import type { KnownProjects } from "../storage/knownProjects";
import { createPageWatches } from "../windows/pageWatches";
import type { Windows } from "../windows/windows";
import { listUndoable, undoAny } from "./earlierReverts";
import type { FileChanges } from "./fileChanges";
import { listChanges, sumChanges } from "./listChanges";
import { revertAll, revertFile } from "./revertFile";
import { writeDecided } from "./writeDecided";
import { clearCompleted, setCompleted, writeAllReviewed, writeReviewed } from "./writeReviewed";

/**
 * Answers the requests of Vantre's windows about the files that a chat's agents have changed. The user can review these
 * changes and revert them.
 */
export function fileChangesChannels({
  fileChanges,
  chats,
  known,
  windows,
}: {
  fileChanges: FileChanges;
  chats: Pick<OpenChats, "folder" | "sideRecords" | "seal">;
  known: Pick<KnownProjects, "at">;
  windows: Windows;
}) {
  // Both are called without their object from here on, so they mustn't rely on `this`.
  const { review, decide } = fileChanges;
  /** While a page shows the changes of a chat, the changed files are watched. */
  const watches = createPageWatches(windows, (_page, chatId) => fileChanges.watch(chatId));

  // `satisfies` checks the names and types of the handlers but keeps the exact set of keys in the
  // type. `undoAny` returns the results of the chat's own reverts before those of the last reply,
  // so their order can differ from `snapshotIds`. With a single ID, the first result is the whole
  // answer.
  const requests = {
    "fcs:list": (_caller, { chatId }) => review(chatId, listChanges),
    "fcs:stats": (_caller, { chatId }) => review(chatId, sumChanges),
    "fcs:delete-chat": (_caller, { chatId }) => fileChanges.forget(chatId),
    "fcs:revertFile": (_caller, { chatId, filePath }) => decide(chatId, (chat) => revertFile(chat, filePath)),
    "fcs:revertAll": (_caller, { chatId, isUnseen, isReplaced, since }) =>
      decide(chatId, (chat) => revertAll(chat, isUnseen, since), isReplaced),
    "fcs:reverts": (_caller, { chatId }) => listUndoable(fileChanges, chatId),
    "fcs:takeNews": (_caller, { chatId, turnToken }) =>
      review(chatId, ({ snapshots }) => snapshots.takeNews(turnToken)),
    "fcs:noteTold": (_caller, { chatId, turnToken }) =>
      review(chatId, ({ snapshots }) => snapshots.noteTold(turnToken)),
    "fcs:writeDecided": async (caller, decision) => {
      const failures = await recordDecision(chats, known.at(decision.project), decision, (file) =>
        writeDecided(fileChanges, decision, file),
      );
      // The pages are told only after the decision is recorded, and also if some files have
      // failed. If recording throws, no page is told. The calling page is left out, since it gets
      // `failures` as its answer.
      for (const page of windows.list())
        if (page.pageId !== caller.pageId) windows.send(page, "fcs:decided", { chatId: decision.chatId });
      return failures;
    },
    "fcs:clearCompleted": (_caller, { chatId }) => review(chatId, clearCompleted),
    "fcs:setCompleted": (_caller, { chatId, filePath, completed }) =>
      decide(chatId, (chat) => setCompleted(chat, filePath, completed)),
    "fcs:writeReviewMerged": (_caller, { chatId, ...reviewed }) =>
      decide(chatId, (chat) => writeReviewed(chat, reviewed)),
    "fcs:writeReviewMergedBatch": (_caller, { chatId, files }) =>
      decide(chatId, (chat) => writeAllReviewed(chat, files)),
    "fcs:undoReverts": (_caller, { chatId, snapshotIds }) => undoAny(fileChanges, chatId, snapshotIds),
    "fcs:restoreSnapshot": async (_caller, { chatId, snapshotId }) =>
      (await undoAny(fileChanges, chatId, [snapshotId]))[0],
    "fcs:start-watch": (page, { chatId }) => watches.start(page, chatId),
    "fcs:stop-watch": (page, { chatId }) => watches.stop(page, chatId),
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
