import type { ChatNeeds } from "../chat";
import type { ComposerNeeds } from "../composer";
import type { TranscriptNeeds } from "../transcript";
import { unsavedTextOf } from "./editor/openFiles/openFiles";
import { useCloseTabConfirmStore } from "./tabs/closing/closeTabConfirmStore";
import { clearTabStatus, useTabStatusStore } from "./tabs/tabStatusStore";

/** Functions for folders that can't import this one. `window/shell/connect.ts` passes them on. */

export const workspaceForChat = {
  // The status is cleared a moment later, since the opening chat reads from it where to start.
  clearTabStatus: (tabId) => void setTimeout(() => clearTabStatus(tabId)),
  confirmClose: (tab) => useCloseTabConfirmStore.getState().confirmClose(tab),
} satisfies Partial<ChatNeeds>;

export const workspaceForComposer = { unsavedTextOf } satisfies Partial<ComposerNeeds>;

export const workspaceForTranscript = {
  hasTabStatus: (chatId) => useTabStatusStore.getState().statuses.has(chatId),
} satisfies Partial<TranscriptNeeds>;
