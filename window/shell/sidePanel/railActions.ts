/*
 * Supplies the actions of the rail buttons for bug reports, settings, the terminal and source
 * control. The last two also report whether their zone is open, which the rail shows as selected.
 */
import { raise } from "../../bridge";
import { useTabStoreContext } from "../../chat";
import { useTranslation } from "../../i18n";
import { useWorkingFileCount } from "../../panels";
import { useErrorReportStore } from "../../transcript";
import { useIsTerminalCollapsed, useLayoutStore } from "../layout/layoutStore";
import type { RailAction } from "./railEntry";

export function useBugReportAction(): RailAction {
  const tabs = useTabStoreContext();
  return {
    onClick: () => {
      // The tabs are read at click time, so the report concerns the tab that is active then. Tabs
      // of other types pass null instead of an id.
      const { tabs: all, activeTabId } = tabs.getState();
      const active = all.find(({ id }) => id === activeTabId);
      void useErrorReportStore.getState().open(active?.type === "chat" ? active.id : null);
    },
  };
}

export const useSettingsAction = (): RailAction => ({
  onClick: () => raise("open-settings"),
});

export function useTerminalAction(): RailAction {
  const isOpen = !useIsTerminalCollapsed();
  // Both flags are set because selected drives the look and pressed tells assistive technology
  // that this is a toggle.
  return { selected: isOpen, pressed: isOpen, onClick: useLayoutStore.getState().toggleTerminal };
}

export function useSourceControlAction(): RailAction {
  const { t } = useTranslation();
  const isOpen = useLayoutStore(({ scmOpen }) => scmOpen);
  const count = useWorkingFileCount();
  return {
    selected: isOpen,
    label: count > 0 ? t("common:sidePanel.sourceControlAltUncommitted", { count }) : undefined,
    onClick: () => useLayoutStore.getState().setScmOpen(!isOpen),
  };
}
