import type { ChatNeeds } from "../chat";
import { releaseAllMediaObjectUrls, releaseMediaObjectUrl } from "./chatData/mediaObjectUrls";
import { forgetScroll } from "./editView/useListScroll";
import { editOutcome } from "./fileDiffs/editOutcome";
import { fileStateStore } from "./fileDiffs/fileStateStore";
import { forgetReview } from "./review/reviewChangesStore";
import { useTaskRegistryStore } from "./tasks/taskRegistryStore";

/**
 * What lower folders of `window` need from this one. They can't import it, so `window/shell/connect.ts` passes it to
 * them.
 */

export const editsForChat = {
  ensureFileDiffSync: (...chats) => fileStateStore.getState().ensureFileDiffSync(...chats),
  setFileDiffProject: (projectPath) => fileStateStore.getState().setCurrentPath(projectPath),
  loadFileDiffsOfChat: (chatId) => fileStateStore.getState().onSetActiveSession(chatId),
  releaseMediaObjectUrl,
  releaseAllMediaObjectUrls,
  disposeReviewSession: forgetReview,
  resetReviewScroll: forgetScroll,
} satisfies Partial<ChatNeeds>;

export const editsForContext = { editOutcome };

export const editsForNotices = {
  reconcileTaskFromMain: (taskId: string) => useTaskRegistryStore.getState().reconcileTaskFromMain(taskId),
};
