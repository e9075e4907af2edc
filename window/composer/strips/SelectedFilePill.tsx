/*
 * Shows the file browser's selection as a pill above the message, but only if it is exactly one
 * file and the chat isn't in manual mode. Removing the pill clears the selection in the file
 * browser itself, since nothing is stored here.
 */
import { pathBaseName, useFileBrowserStore } from "../../files";
import { MentionPill } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { usePromptField } from "../chatInput/promptFields";
import styles from "./strips.module.css";

/** The one file that is selected in the file browser goes with the message. */
export function SelectedFilePill() {
  const { chatId } = useComposer();
  const isManual = usePromptField(chatId, "workflowMode") === "manual";
  // Gives null for an empty selection and for two or more files; a Set has no index, hence the
  // spread.
  const path = useFileBrowserStore(({ selectedPaths }) =>
    selectedPaths.size === 1 ? [...selectedPaths][0] : null,
  );
  if (isManual || !path) return null;
  const name = pathBaseName(path);
  return (
    <div className={styles.selected}>
      <MentionPill
        variant="file"
        label={name}
        iconName={name}
        title={path}
        onRemove={() => useFileBrowserStore.getState().clearSelectionAndPersist()}
      />
    </div>
  );
}
