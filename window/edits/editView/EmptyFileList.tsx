/*
 * Fills the space of the file list when it has no files: a spinner with a status text while they
 * load, otherwise a short explanation.
 */
import { useTranslation } from "../../i18n";
import { EmptyState, Spinner } from "../../kit";

export function EmptyFileList({ isLoading = false }: { isLoading?: boolean }) {
  const { t } = useTranslation();
  if (isLoading)
    return (
      <EmptyState role="status">
        <Spinner />
        {t("fileBrowser:review.loadingChanges")}
      </EmptyState>
    );
  return (
    <EmptyState
      title={t("fileBrowser:review.emptyState.title")}
      detail={t("fileBrowser:review.emptyState.message")}
    />
  );
}
