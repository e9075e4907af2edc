import { useTranslation } from "../../../i18n";
import { ChatIcon } from "../../../kit";
import styles from "./InitialChatPlaceholder.module.css";

/** Holds the place of a project's first chat while it's made. */
export function InitialChatPlaceholder() {
  const { t } = useTranslation();
  return (
    <div className={styles.placeholder}>
      <ChatIcon size={15} />
      {t("chat:tabs.creatingInitialChat")}
    </div>
  );
}
