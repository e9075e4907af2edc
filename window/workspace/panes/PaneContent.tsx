import { type Tab, useTabActions, useTabStore } from "../../chat";
import { DiffHighlighterProvider, ReviewTabView } from "../../edits";
import { ChatSessionContainer } from "../../transcript";
import { FileEditorPanel } from "../editor/FileEditorPanel";
import styles from "./PaneContent.module.css";
import { WebPageCard } from "./WebPageCard";

interface PaneContentProps {
  paneId: string;
  /** the tab that the pane shows */
  tab: Tab | undefined;
}

/** What the pane's tab holds. The editor stays as it is while something else is shown. */
export function PaneContent({ paneId, tab }: PaneContentProps) {
  const { handleCloseTab } = useTabActions();
  const hasReview = useTabStore(({ getTabsForPane }) =>
    getTabsForPane(paneId).some(({ type }) => type === "review"),
  );
  const filePath = (tab?.type === "file" && tab.filePath) || null;
  return (
    <div className={styles.content}>
      <div className={styles.layer} data-hidden={!filePath || undefined}>
        <FileEditorPanel path={filePath} paneId={paneId} />
      </div>
      {tab?.type === "chat" && (
        <div className={styles.layer}>
          <ChatSessionContainer chatId={tab.chatId ?? tab.id} paneId={paneId} />
        </div>
      )}
      {hasReview && (
        <DiffHighlighterProvider>
          {tab?.type === "review" && tab.chatId && (
            <div className={styles.layer}>
              <ReviewTabView chatId={tab.chatId} onExit={() => void handleCloseTab(tab.id)} />
            </div>
          )}
        </DiffHighlighterProvider>
      )}
      {tab?.type === "browser" && tab.url && (
        <div className={styles.layer}>
          <WebPageCard title={tab.title} url={tab.url} />
        </div>
      )}
    </div>
  );
}
