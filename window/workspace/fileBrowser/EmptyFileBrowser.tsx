/*
 * Fills the panel when the tree has no rows to show, and tells the user why: no project, a load in
 * progress, a load error or no files. It reads the load state from the file browser store and
 * keeps none of its own. The refresh button starts another load through that store, and the text
 * then follows the store's changes.
 */
import { pathBaseName, useFileBrowserStore } from "../../files";
import { useTranslation } from "../../i18n";
import { designTokens, EmptyState, IconButton, RefreshIcon, Spinner } from "../../kit";
import styles from "./FileBrowser.module.css";

const ERROR_TEXTS = {
  PROJECT_OPEN_BUSY: "fileBrowser:errors.projectOpenBusy",
  PROJECT_OPEN_TIMEOUT: "fileBrowser:errors.projectOpenTimeout",
  PROJECT_GONE: "fileBrowser:errors.projectGone",
} as const;

export function EmptyFileBrowser({ projectPath }: { projectPath: string | null }) {
  const { t } = useTranslation();
  const isLoading = useFileBrowserStore((files) => files.isLoading);
  const errorCode = useFileBrowserStore((files) => files.loadErrorCode);
  // The order matters: without a project the load state is ignored, and a running load hides the
  // error code of an earlier one.
  const message = !projectPath
    ? t("fileBrowser:emptyState.noProjectOpened")
    : isLoading
      ? t("fileBrowser:emptyState.loadingFiles")
      : errorCode
        ? t(ERROR_TEXTS[errorCode], { folder: projectPath })
        : t("fileBrowser:emptyState.noFilesFound");
  return (
    <EmptyState
      className={styles.empty}
      title={pathBaseName(projectPath ?? "") || t("fileBrowser:emptyState.projectTitle")}
      detail={message}
    >
      {isLoading && projectPath && <Spinner size={16} />}

      {projectPath && !isLoading && (
        <IconButton
          icon={RefreshIcon}
          label={t("fileBrowser:toolbar.refreshDirectory")}
          tooltip={{ delay: designTokens.transitions.ttpDelay.lg }}
          onClick={() => void useFileBrowserStore.getState().fetchDirectoryTree(projectPath)}
        />
      )}
    </EmptyState>
  );
}
