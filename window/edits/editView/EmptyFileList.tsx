import { useTranslation } from "../../i18n";
import { Spinner } from "../../kit";
import styles from "./FileList.module.css";

export function EmptyFileList({ isLoading = false }: { isLoading?: boolean }) {
  const { t } = useTranslation();
  if (isLoading)
    return (
      <div className={styles.empty} role="status">
        <Spinner />
        {t("fileBrowser:review.loadingChanges")}
      </div>
    );
  return (
    <div className={styles.empty}>
      <h2>{t("fileBrowser:review.emptyState.title")}</h2>
      <p>{t("fileBrowser:review.emptyState.message")}</p>
    </div>
  );
}
