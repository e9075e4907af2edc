import { connectChat } from "../needs";
import { storesForStorage } from "../storesForStorage";

/** Lets chats and tabs work in tests without the folders that depend on them. */
export const standAlone = (): void =>
  connectChat.some({
    ...storesForStorage,
    ensureFileDiffSync: async () => {},
    setFileDiffProject: () => {},
    loadFileDiffsOfChat: () => {},
    disposeReviewSession: () => {},
    resetReviewScroll: () => {},
    updatePermissionModeForSession: () => {},
    isDagChildChat: () => false,
    clearTabStatus: () => {},
    touchStudioChat: () => {},
    reloadStudioChats: () => {},
  });
