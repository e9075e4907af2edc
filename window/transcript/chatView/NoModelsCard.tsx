import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { openModelSettings } from "./chatSettings";
import styles from "./NoModelsCard.module.css";

export function NoModelsCard({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  return (
    <div className={styles.place}>
      <div className={styles.card}>
        <h2 className={styles.title}>{t("chat:noModels.title")}</h2>
        <p className={styles.text}>{t("chat:noModels.description")}</p>
        <Button variant="primary" onClick={() => openModelSettings(chatId)}>
          {t("common:buttons.openSettings")}
        </Button>
      </div>
    </div>
  );
}
