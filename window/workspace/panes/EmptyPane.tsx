import { useIsWaitingForInitialChat, useTabStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button, EmptyState, Spinner, takeLostFocus } from "../../kit";
import { useNewChats } from "../tabs/useNewChats";
import styles from "./PaneContent.module.css";

/** What a pane without tabs shows: that they are coming, or a way to begin. */
export function EmptyPane({ paneId }: { paneId: string }) {
  const { t } = useTranslation();
  const newChat = useNewChats(paneId);
  const isRestored = useTabStore(({ tabsRestored }) => tabsRestored);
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
