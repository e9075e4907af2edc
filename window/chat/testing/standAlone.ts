import { connectChat } from "../needs";
import { storesForStorage } from "../storesForStorage";

/** Lets chats and tabs work without the rooms above them, which have nothing to be told. */
export const standAlone = (): void =>
  connectChat.some({
    ...storesForStorage,
    ensureFileDiffSync: async () => {},
    setFileDiffProject: () => {},
    loadFileDiffsOfChat: () => {},
    releaseMediaObjectUrl: () => {},
    releaseAllMediaObjectUrls: () => {},
    disposeReviewSession: () => {},
    resetReviewScroll: () => {},
    updatePermissionModeForSession: () => {},
    isDagChildChat: () => false,
    clearTabStatus: () => {},
    touchStudioChat: () => {},
    reloadStudioChats: () => {},
  });
