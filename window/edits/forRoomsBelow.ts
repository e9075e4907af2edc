/*
 * Bundles edit functions into plain objects for the chat and context code, with `satisfies`
 * checking the first one against `ChatNeeds` while its own exact type is kept.
 */
import type { ChatNeeds } from "../chat";
import { forgetScroll } from "./editView/useListScroll";
import { editOutcome } from "./fileDiffs/editOutcome";
import { fileStateStore } from "./fileDiffs/fileStateStore";
import { forgetReview } from "./review/reviewChangesStore";

/** Functions for folders that can't import this one. `window/shell/connect.ts` passes them on. */

export const editsForChat = {
  // The store's state is fetched at each call and not when this object is built.
  ensureFileDiffSync: (...chats) => fileStateStore.getState().ensureFileDiffSync(...chats),
  setFileDiffProject: (projectPath) => fileStateStore.getState().setCurrentPath(projectPath),
  loadFileDiffsOfChat: (chatId) => fileStateStore.getState().onSetActiveSession(chatId),
  disposeReviewSession: forgetReview,
  resetReviewScroll: forgetScroll,
} satisfies Partial<ChatNeeds>;

export const editsForContext = { editOutcome };
