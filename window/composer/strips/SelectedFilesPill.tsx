/*
 * Sums up a chat's selected files in a single `MentionPill`: one file is shown by its name and
 * icon, several by their number. The tooltip names the paths, the badge gives the token count if
 * it is above 0, and removing the pill unselects the files together.
 */
import { formatTokenCount } from "../../context";
import { pathBaseName } from "../../files";
import { useTranslation } from "../../i18n";
import { MentionPill } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import { unselectFiles, useSelectedFiles } from "../chatInput/selectedFiles";
import { usePromptTokens } from "../tokens/promptTokens";
import styles from "./strips.module.css";

/**
 * Limits the paths in the tooltip: for 15 files it has 12 lines with a path and a last line with
 * "…".
 */
const MOST_NAMED = 12;

/** The files that were ticked in the tree or in the search, and how much of the model's window they take. */
export function SelectedFilesPill() {
  const { t } = useTranslation();
  const { chatId } = useComposer();
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  const { selectedFileTokens: tokens } = usePromptTokens();
  const paths = useSelectedFiles(chatId);
  if (isManual || paths.length === 0) return null;
  // There is at least one path here because of the return above, so `first` is defined.
  const [first] = paths;
  const name = pathBaseName(first);
  return (
    <div className={styles.selected}>
      <MentionPill
        variant="file"
        label={paths.length === 1 ? name : t("chat:input.selectedFiles", { count: paths.length })}
        iconName={paths.length === 1 ? name : ""}
        badge={tokens > 0 ? t("chat:input.selectedTokens", { tokens: formatTokenCount(tokens) }) : undefined}
        title={paths.slice(0, MOST_NAMED).join("\n") + (paths.length > MOST_NAMED ? "\n…" : "")}
        onRemove={() => unselectFiles(chatId)}
      />
    </div>
  );
}
