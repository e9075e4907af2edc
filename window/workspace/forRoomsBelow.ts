import type { ChatNeeds } from "../chat";
import type { TranscriptNeeds } from "../transcript";
import { useCloseTabConfirmStore } from "./tabs/closing/closeTabConfirmStore";
import { clearTabStatus, useTabStatusStore } from "./tabs/tabStatusStore";

/** What rooms below this one need of it. They can't import it, so `window/shell/connect.ts` hands it to them. */

export const workspaceForChat = {
  // The status goes a moment later, since the chat's view is just opening and reads from it where to begin.
  clearTabStatus: (tabId) => void setTimeout(() => clearTabStatus(tabId)),
  confirmClose: (tab) => useCloseTabConfirmStore.getState().confirmClose(tab),
} satisfies Partial<ChatNeeds>;

export const workspaceForTranscript = {
  hasTabStatus: (chatId) => useTabStatusStore.getState().statuses.has(chatId),
} satisfies Partial<TranscriptNeeds>;
