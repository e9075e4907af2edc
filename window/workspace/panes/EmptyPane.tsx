/*
 * Fills a pane that has no tab. A spinner stands there while the initial chat or the restored tabs
 * are awaited, and then a hint with a button that starts a chat in this pane.
 */
import { useIsWaitingForInitialChat, useTabStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button, EmptyState, Spinner, takeLostFocus } from "../../kit";
import { useNewChats } from "../tabs/useNewChats";
import styles from "./PaneContent.module.css";

/** Shown in a pane without tabs: a loading state, or buttons to open something. */
export function EmptyPane({ paneId }: { paneId: string }) {
  const { t } = useTranslation();
  const newChat = useNewChats(paneId);
  const isRestored = useTabStore(({ tabsRestored }) => tabsRestored);
  // Both waits have to end, or the button would show in a pane that restored tabs may be about to
  // fill.
  const isLoading = useIsWaitingForInitialChat() || !isRestored;
  return (
    <EmptyState className={styles.empty} detail={!isLoading && t("chat:tabs.emptyPane")}>
      {isLoading ? (
        <Spinner size={18} />
      ) : (
        <Button ref={takeLostFocus} onClick={() => void newChat({ ungrouped: true })}>
          {t("chat:tabs.startChat")}
        </Button>
      )}
    </EmptyState>
  );
}
