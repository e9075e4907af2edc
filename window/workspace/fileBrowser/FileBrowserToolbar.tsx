/*
 * Shows the token total of the selected files next to the limit of the chat's main preset, and
 * marks the total when it is too high. The total, the progress and the refresh state come from the
 * token store, while selection and sorting belong to the file browser store. A click on the total
 * sorts by tokens, and the refresh button is disabled until the running count ends.
 */
import { resolveMaxTokens } from "../../catalogue";
import { formatTokenCount } from "../../context";
import { useFileBrowserStore, useTokenCountStore } from "../../files";
import { formatNumber, useTranslation } from "../../i18n";
import { designTokens, IconButton, ProgressBar, RefreshIcon, Tooltip } from "../../kit";
import { useCurrentChatMainPreset } from "../../models";
import styles from "./FileBrowserToolbar.module.css";

/** How much of the model's context window the selected files take. */
export function FileBrowserToolbar({ projectPath }: { projectPath: string }) {
  const { t } = useTranslation();
  const preset = useCurrentChatMainPreset();
  const total = useTokenCountStore((tokens) => tokens.totalSelectedTokens);
  const isRefreshing = useTokenCountStore((tokens) => tokens.isRefreshing);
  const progress = useTokenCountStore((tokens) => tokens.tokenCountProgress);
  // The selector returns a boolean, so going from one selected path to two doesn't by itself
  // render the toolbar again.
  const hasSelection = useFileBrowserStore((files) => files.selectedPaths.size > 0);
  const { setSort, clearSelectionAndPersist } = useFileBrowserStore.getState();
  // While this is null, the button shows the total alone and isn't marked. A total equal to the
  // limit still fits: 8000 of 8000 is unmarked, 8001 is marked.
  const limit = preset && resolveMaxTokens(preset.max_tokens, preset.model);
  return (
    <div className={styles.toolbar}>
      <Tooltip
        content={formatNumber(total)}
        direction="bottom"
        alignment="start"
        delay={designTokens.transitions.ttpDelay.lg}
      >
        <button
          type="button"
          className={styles.total}
          data-exceeded={(limit !== null && total > limit) || undefined}
          onClick={() => setSort("tokens")}
        >
          {formatTokenCount(total)}
          {limit !== null && `/${formatTokenCount(limit)}`}
        </button>
      </Tooltip>
      <IconButton
        icon={RefreshIcon}
        iconSize={12}
        label={t("fileBrowser:toolbar.refreshTokenCounts")}
        className={isRefreshing ? styles.spinning : ""}
        disabled={isRefreshing}
        onClick={() => void useTokenCountStore.getState().refreshTokenCounts(projectPath)}
      />
      {hasSelection && (
        <button type="button" className={styles.clear} onClick={clearSelectionAndPersist}>
          {t("fileBrowser:toolbar.uncheckAll")}
        </button>
      )}
      <ProgressBar label={null} percent={100 * progress} className={styles.progress} />
    </div>
  );
}
