/*
 * Fills the pane in place of a chat when no provider is usable, no local model is installed and
 * the chat has neither messages nor a draft; its button raises a request to open the provider
 * settings.
 */
import { raise } from "../../bridge";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import styles from "./NoModelsCard.module.css";

const openModelSettings = () => raise("open-settings", { tab: "llm_providers" });

export function NoModelsCard() {
  const { t } = useTranslation();
  return (
    <div className={styles.place}>
      <div className={styles.card}>
        <h2 className={styles.title}>{t("chat:noModels.title")}</h2>
        <p className={styles.text}>{t("chat:noModels.description")}</p>
        <Button variant="primary" onClick={openModelSettings}>
          {t("common:buttons.openSettings")}
        </Button>
      </div>
    </div>
  );
}
