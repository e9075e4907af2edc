import { useTranslation } from "../../../i18n";
import { ChatIcon } from "../../../kit";
import styles from "./InitialChatPlaceholder.module.css";

/** Shown in place of a project's first tab while its chat is being created. */
export function InitialChatPlaceholder() {
  const { t } = useTranslation();
  return (
    <div className={styles.placeholder}>
      <ChatIcon size={15} />
      {t("chat:tabs.creatingInitialChat")}
    </div>
  );
}
