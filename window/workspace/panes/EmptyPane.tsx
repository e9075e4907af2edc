import { useIsWaitingForInitialChat, useTabStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button, Spinner } from "../../kit";
import { useNewChats } from "../tabs/useNewChats";
import styles from "./PaneContent.module.css";

/** What a pane without tabs shows: that they are coming, or a way to begin. */
export function EmptyPane({ paneId }: { paneId: string }) {
  const { t } = useTranslation();
  const newChat = useNewChats(paneId);
  const isRestored = useTabStore(({ tabsRestored }) => tabsRestored);
  const isLoading = useIsWaitingForInitialChat() || !isRestored;
  return (
    <div className={styles.empty}>
      {isLoading ? (
        <Spinner size={18} />
      ) : (
        <>
          <p>{t("chat:tabs.emptyPane")}</p>
          <Button onClick={() => void newChat({ ungrouped: true })}>{t("chat:tabs.startChat")}</Button>
        </>
      )}
    </div>
  );
}
