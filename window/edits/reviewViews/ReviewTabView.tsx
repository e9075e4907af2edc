/*
 * Shows a chat's review in a tab, with the list of files beside the changes unless the side panel
 * has it. While mounted it watches the review, and it tells the file list whether keys are meant
 * for it. Files that are written as text open in a tab at the given line; others go to
 * `openClickedFile`.
 */
import { useEffect } from "react";
import { paneOf, useActiveTabIdByPane, useTabActions, useTabs } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { isWrittenAsText, openClickedFile } from "../../files";
import { watchReview } from "../review/reviewChangesStore";
import { ReviewChangesSidePanel } from "./ReviewChangesSidePanel";
import { ReviewFileList } from "./ReviewFileList";
import styles from "./ReviewTabView.module.css";
import { useIsListInSidePanel } from "./reviewListPlace";

interface ReviewTabViewProps {
  chatId: string;
  onExit(): void;
}

export function ReviewTabView({ chatId, onExit }: ReviewTabViewProps) {
  const { handleFileOpened } = useTabActions();
  const isActive = useIsReviewActive(chatId);
  const isInSidePanel = useIsListInSidePanel();
  // The effect returns what `watchReview` returns, so that React ends the old watch on unmount or
  // when the chat changes.
  useEffect(() => watchReview(chatId), [chatId]);
  return (
    <div className={styles.tab}>
      {/* The list stays while another pane is active. Otherwise a click in the review would first move all buttons. */}
      {!isInSidePanel && <ReviewChangesSidePanel key={chatId} chatId={chatId} />}
      <div className={styles.changes}>
        <ReviewFileList
          key={chatId}
          chatId={chatId}
          isActive={isActive}
          onExit={onExit}
          onOpenFile={(path, lineNumber) =>
            void (isWrittenAsText(path)
              ? handleFileOpened(path, chatId, { placement: "end-of-group", lineNumber, focus: true })
              : openClickedFile(path))
          }
        />
      </div>
    </div>
  );
}

/** Hidden reviews stay mounted, but only a visible one in the active pane may handle keys. */
function useIsReviewActive(chatId: string): boolean {
  const tab = useTabs().find(({ type, chatId: id }) => type === "review" && id === chatId);
  const activeTabs = useActiveTabIdByPane();
  const activePaneId = usePaneLayoutStore((layout) => layout.activePaneId);
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (!tab) return false;
  const paneId = paneOf(tab);
  // The tab must be the one in front in its own pane. If no pane is marked as active, that alone
  // is enough.
  return activeTabs[paneId] === tab.id && (!activePaneId || activePaneId === paneId);
}
