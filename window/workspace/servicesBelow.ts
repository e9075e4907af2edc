import type { ChatNeeds } from "../chat";
import type { TranscriptNeeds } from "../transcript";
import { useCloseTabConfirmStore } from "./tabs/closing/closeTabConfirmStore";
import { clearTabStatus, useTabStatusStore } from "./tabs/tabStatusStore";

/** For `connectChat`. */
export const workspaceForChat = {
  // The chat's view opens in this moment, and the status tells it where.
  clearTabStatus: (tabId) => void setTimeout(() => clearTabStatus(tabId)),
  confirmClose: (tab) => useCloseTabConfirmStore.getState().confirmClose(tab),
} satisfies Partial<ChatNeeds>;

/** For `connectTranscript`. */
export const workspaceForTranscript = {
  hasTabStatus: (chatId) => useTabStatusStore.getState().statuses.has(chatId),
} satisfies Partial<TranscriptNeeds>;
