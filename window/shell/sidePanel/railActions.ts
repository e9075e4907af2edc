import { useTabStoreContext } from "../../chat";
import { useErrorReportStore } from "../../transcript";
import type { RailAction } from "./railEntry";

export function useBugReportAction(): RailAction {
  const tabs = useTabStoreContext();
  return {
    onClick: () => {
      const { tabs: all, activeTabId } = tabs.getState();
      const active = all.find(({ id }) => id === activeTabId);
      void useErrorReportStore.getState().open(active?.type === "chat" ? active.id : null);
    },
  };
}

export const useSettingsAction = (): RailAction => ({
  onClick: () => window.dispatchEvent(new CustomEvent("open-settings")),
});
