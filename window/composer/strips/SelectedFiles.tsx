/*
 * Shows the files selected for the chat through the shared `SelectedFilesPill` of the transcript,
 * which gets the paths and draws them itself. Removing the pill unselects the chat's files all at
 * once.
 */
import { formatTokenCount } from "../../context";
import { useTranslation } from "../../i18n";
import { SelectedFilesPill } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { unselectFiles, useSelectedFiles } from "../chatInput/selectedFiles";
import { usePromptTokens } from "../tokens/promptTokens";
import styles from "./strips.module.css";

/** The files that were selected in the tree or the search, and their tokens. */
export function SelectedFiles() {
  const { t } = useTranslation();
  const { chatId } = useComposer();
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  // While the count is 0, the pill gets no badge rather than one that says zero.
  const { selectedFileTokens: tokens } = usePromptTokens();
  const paths = useSelectedFiles(chatId);
  // Manual mode hides the pill but leaves the selection as it is, so the pill is back when the
  // mode changes.
  if (isManual || paths.length === 0) return null;
  return (
    <div className={styles.selected}>
      <SelectedFilesPill
        paths={paths}
        badge={tokens > 0 ? t("chat:input.selectedTokens", { tokens: formatTokenCount(tokens) }) : undefined}
        onRemove={() => unselectFiles(chatId)}
      />
    </div>
  );
}
