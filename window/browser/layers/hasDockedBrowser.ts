import { ROOT_PANE_ID } from "../../../contract";
import { getTabsInPane, type Tab, type TabStoreState } from "../../chat";

/** Whether the tab is a chat with a page beside it in the same pane. */
export function hasDockedBrowser(tab: Tab, { tabs, dockedBrowserTabs }: TabStoreState): boolean {
  const dockedId = tab.type === "chat" && dockedBrowserTabs[tab.id];
  return (
    Boolean(dockedId) && getTabsInPane(tabs, tab.paneId ?? ROOT_PANE_ID).some(({ id }) => id === dockedId)
  );
}
