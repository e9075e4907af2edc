import type { ChatNeeds } from "../chat";
import { releaseAllMediaObjectUrls, releaseMediaObjectUrl } from "./chatData/mediaObjectUrls";
import { editOutcome } from "./fileDiffs/editOutcome";
import { fileStateStore } from "./fileDiffs/fileStateStore";
import { useReviewChangesStore } from "./review/reviewChangesStore";
import { disposeReviewSession, findReviewSession } from "./review/reviewSessions";
import { useTaskRegistryStore } from "./tasks/taskRegistryStore";

/** What rooms below this one need of it. They can't import it, so `window/shell/connect.ts` hands it to them. */

export const editsForChat = {
  ensureFileDiffSync: (...chats) => fileStateStore.getState().ensureFileDiffSync(...chats),
  setFileDiffProject: (projectPath) => fileStateStore.getState().setCurrentPath(projectPath),
  loadFileDiffsOfChat: (chatId) => fileStateStore.getState().onSetActiveSession(chatId),
  releaseMediaObjectUrl,
  releaseAllMediaObjectUrls,
  disposeReviewSession: (chatId) => {
    disposeReviewSession(chatId);
    useReviewChangesStore.getState().forgetContents(chatId);
  },
  resetReviewScroll: (chatId) => findReviewSession(chatId)?.setLastScrollTop(0),
} satisfies Partial<ChatNeeds>;

export const editsForContext = { editOutcome };

export const editsForNotices = {
  reconcileTaskFromMain: (taskId: string) => useTaskRegistryStore.getState().reconcileTaskFromMain(taskId),
};
