import type { ChatNeeds } from "../chat";
import { useCloseTabConfirmStore } from "./tabs/closing/closeTabConfirmStore";
import { clearTabStatus } from "./tabs/tabStatusStore";

/** For `connectChat`. */
export const workspaceForChat = {
  clearTabStatus,
  confirmClose: (tab) => useCloseTabConfirmStore.getState().confirmClose(tab),
} satisfies Partial<ChatNeeds>;
