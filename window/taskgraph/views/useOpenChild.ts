import { useTabStoreContext } from "../../chat";
import { dagActions } from "../store/dagStore";

/** Opens the chat of a plan's agent, even if its tab was closed. */
export function useOpenChild(sessionId: string) {
  const tabStore = useTabStoreContext();
  return ({ chatId, title }: { chatId: string; title: string }) => {
    const { tabs, handleSelectTab, promoteToTab } = tabStore.getState();
    dagActions.setDashboardOpen(sessionId, false);
    if (!tabs.some(({ id }) => id === chatId))
      promoteToTab({ sessionId: chatId, name: title, title, parentSessionId: sessionId, asSubagent: false });
    handleSelectTab(chatId);
  };
}
