import { useTabStoreContext } from "../../chat";
import { useTranslation } from "../../i18n";
import { BugIcon, FolderIcon, SettingsIcon } from "../../kit";
import { useErrorReportStore } from "../../transcript";
import { useIsTopCollapsed, useLayoutStore } from "../layout/layoutStore";
import { AppMenuButton } from "./AppMenuButton";
import { RailButton } from "./RailButton";
import styles from "./SidePanelColumn.module.css";

/** The narrow column of buttons at the window's left edge. */
export function SidePanelColumn() {
  const { t } = useTranslation();
  const tabs = useTabStoreContext();
  const { activePanel, selectTopPanel } = useLayoutStore();
  const isTopCollapsed = useIsTopCollapsed();
  const reportBug = () => {
    const { tabs: all, activeTabId } = tabs.getState();
    const active = all.find(({ id }) => id === activeTabId);
    void useErrorReportStore.getState().open(active?.type === "chat" ? active.id : null);
  };
  return (
    <nav className={`side-panel-wrapper ${styles.rail}`}>
      <div className={styles.group}>
        <AppMenuButton />
        <RailButton
          id="folder"
          title={t("fileBrowser:sidePanel.fileExplorer")}
          icon={<FolderIcon size={20} />}
          selected={activePanel === "folder" && !isTopCollapsed}
          onClick={() => selectTopPanel("folder")}
        />
      </div>
      <div className={styles.group}>
        <RailButton
          id="bugReport"
          title={t("common:sidePanel.bugReport")}
          icon={<BugIcon size={20} />}
          onClick={reportBug}
        />
        <RailButton
          id="settings"
          title={t("settings:sidePanel.applicationSettings")}
          label={t("settings:title")}
          icon={<SettingsIcon size={20} />}
          onClick={() => window.dispatchEvent(new CustomEvent("open-settings"))}
        />
      </div>
    </nav>
  );
}
