/*
 * Decides what the side panel shows. If the active tab is a review and its list belongs in the
 * side panel, that is the list of changes; otherwise it is the project's files with the search
 * above them, or a button to open a folder while there is no project. The place of the list is
 * shared state, which is reset when the reviewed chat changes or the panel goes away.
 */
import { useLayoutEffect } from "react";
import { useActiveTabId, useTabs } from "../../chat";
import { openFolderAsProject, useCurrentProjectPath } from "../../core";
import { ReviewChangesSidePanel, useIsListInSidePanel, useReviewListPlace } from "../../edits";
import { openFolderDialog } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, PanelHeader } from "../../kit";
import { FileSearch } from "../fileSearch/FileSearch";
import { FileBrowser } from "./FileBrowser";
import styles from "./FolderView.module.css";

/** The side panel with the project's files, or with the files of the open review. */
export function FolderView() {
  const chatId = useReviewedChat();
  const isInSidePanel = useIsListInSidePanel();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next review's list is in the side panel again
  useLayoutEffect(() => () => useReviewListPlace.setState({ isSearching: false }), [chatId]);
  if (!chatId || !isInSidePanel) return <ProjectFiles />;
  // The key makes React build a new panel for each chat, so that no local state passes from one
  // review to the next.
  return <ReviewChangesSidePanel embedded key={chatId} chatId={chatId} />;
}

/** The chat whose review the active pane shows. */
function useReviewedChat(): string | null {
  const tabs = useTabs();
  const activeTabId = useActiveTabId();
  const tab = tabs.find(({ id }) => id === activeTabId);
  // Without an active tab, or with one of another type, the result is null and the project's files
  // are shown.
  return (tab?.type === "review" && tab.chatId) || null;
}

function ProjectFiles() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  if (!projectPath)
    return (
      <Button
        className={styles.openFolder}
        onClick={async () => {
          const path = await openFolderDialog();
          // Without a path from the dialog, the current state stays as it is.
          if (path) await openFolderAsProject(path);
        }}
      >
        {t("fileBrowser:openFolder")}
      </Button>
    );
  return (
    <div className={styles.files}>
      <PanelHeader>
        <h2>{t("fileBrowser:filesTitle")}</h2>
      </PanelHeader>
      <FileSearch />
      <FileBrowser />
    </div>
  );
}
