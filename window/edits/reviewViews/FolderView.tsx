/*
 * Chooses between two contents for the side panel by looking at the tab in the active pane. If
 * that tab is a review, its chat's session supplies the files, the selection and the actions on
 * them. Otherwise the project's files are shown, or a button to open a folder if there's no
 * project yet.
 */
import { Suspense, useEffect, useMemo } from "react";
import { getTabsInPane, useActiveTabId, useActiveTabIdByPane, useTabs } from "../../chat";
import { useCurrentProjectPath, usePaneLayoutStore, useProjectStore } from "../../core";
import { openFolderDialog } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, useSubscribed } from "../../kit";
import { needs } from "../needs";
import { getReviewSession } from "../review/reviewSessions";
import styles from "./FolderView.module.css";
import { ReviewChangesSidePanel } from "./ReviewChangesSidePanel";
import { useReviewEntries } from "./useReviewEntries";
import { useReviewedContents } from "./useReviewedContents";
import { useReviewNavigation } from "./useReviewNavigation";

/** The side panel with the project's files, or with the files of the review that is shown. */
export function FolderView() {
  const chatId = useReviewedChat();
  // The key remounts the component when the chat changes, so state held by its hooks doesn't pass
  // from one review to another.
  return chatId ? <ReviewFiles key={chatId} chatId={chatId} /> : <ProjectFiles />;
}

/** The chat whose review the active pane shows. */
function useReviewedChat(): string | null {
  const tabs = useTabs();
  const activeTabId = useActiveTabId();
  const activeTabs = useActiveTabIdByPane();
  const paneId = usePaneLayoutStore((layout) => layout.activePaneId) ?? "root";
  const inPane = getTabsInPane(tabs, paneId);
  // The pane's own active tab comes first, then the pane's first tab if that one isn't found
  // there, and the window's active tab if the pane is empty.
  const tab =
    inPane.find(({ id }) => id === activeTabs[paneId]) ??
    inPane[0] ??
    tabs.find(({ id }) => id === activeTabId);
  return (tab?.type === "review" && tab.chatId) || null;
}

function ReviewFiles({ chatId }: { chatId: string }) {
  // The session is created on the first call for a chat and is the same object afterwards, so
  // calling this on every render is fine.
  const session = getReviewSession(chatId);
  const { entries, liveReviewEntries } = useReviewEntries(chatId);
  // The array stays the same object until `entries` changes, so hooks that compare it by identity
  // see no false change.
  const paths = useMemo(() => entries.map(({ filePath }) => filePath), [entries]);
  const completeByPath = useSubscribed(session.subscribeToCompleteByPath, session.completeByPath);
  const { selectedPath, select, accept } = useReviewNavigation(session, paths);

  useReviewedContents(chatId);
  useEffect(() => session.reconcileCompleteByPath(liveReviewEntries), [session, liveReviewEntries]);

  return (
    <ReviewChangesSidePanel
      embedded
      chatId={chatId}
      selectedPath={selectedPath}
      completeByPath={completeByPath}
      onSelectPath={select}
      onRevertAll={() => session.revertAll()}
      onAcceptAll={() => session.acceptAll()}
      onAcceptFile={accept}
      onRevertFile={(path) => session.revertFile(path)}
      onUndoFile={async (path) => {
        // The file is selected after the undo has finished; if the undo fails, the selection stays
        // as it was.
        await session.undoFile(path);
        select(path);
      }}
    />
  );
}

function ProjectFiles() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const setCurrentPath = useProjectStore((project) => project.setCurrentPath);
  // This return has to stay below the hooks, since React needs them called in the same order on
  // every render.
  if (!projectPath)
    return (
      <Button
        className={styles.openFolder}
        onClick={async () => {
          const path = await openFolderDialog();
          // Without a chosen path, the project stays unset and the button remains.
          if (path) setCurrentPath(path);
        }}
      >
        {t("fileBrowser:openFolder")}
      </Button>
    );
  // Taken from `needs` during rendering, not on import. While either component suspends, the title
  // stays visible and the space below it is empty, as there's no fallback.
  const { FileSearch, FileBrowser } = needs;
  return (
    <div className={styles.files}>
      <h2 className={styles.title}>{t("fileBrowser:filesTitle")}</h2>
      <Suspense>
        <FileSearch />
        <FileBrowser />
      </Suspense>
    </div>
  );
}
