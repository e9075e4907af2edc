import { chatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./NoModelsCard.module.css";

/** Replaces the messages of a chat that can't be read, so that it doesn't look like a new chat. */
export function UnreadableCard({ chatId, reason }: { chatId: string; reason: string }) {
  const { t } = useTranslation();
  return (
    <div className={styles.place}>
      <div className={styles.card} role="alert">
        <h2 className={styles.title}>{t("chat:unreadable.title")}</h2>
        <p className={styles.text}>{t("chat:unreadable.description", { reason })}</p>
        <Button
          variant="primary"
          onClick={() =>
            chatStore
              .getState()
              ._restoreChatMessages(chatId)
              .catch(() => {})
          }
        >
          {t("common:buttons.retry")}
        </Button>
      </div>
    </div>
  );
}
