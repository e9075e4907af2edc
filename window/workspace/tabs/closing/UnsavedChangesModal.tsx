/*
 * Asks what to do with unsaved files and reports one answer for all of them: "save", "go on" to
 * discard, or "cancel" on dismissal. Saving has the focus, so pressing Enter doesn't lose text.
 */
import { useCurrentProjectPath } from "../../../core";
import { toSlashRelativePath } from "../../../files";
import { useTranslation } from "../../../i18n";
import { Button, WarningDialog } from "../../../kit";
import type { ClosingAnswer } from "./closeTabs";
import { UnsavedFileList } from "./UnsavedFileList";

interface UnsavedChangesModalProps {
  /**
   * Full paths; the caller keeps them for saving, as the names made from them are only for
   * display.
   */
  paths: readonly string[];
  onAnswer: (answer: ClosingAnswer) => void;
}

export function UnsavedChangesModal({ paths, onAnswer }: UnsavedChangesModalProps) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  // One name for each path, so a single path is named in a sentence and more become a list.
  const names = paths.map((path) => toSlashRelativePath(projectPath, path));
  return (
    <WarningDialog
      title={t("chat:message.unsaved")}
      onCancel={() => onAnswer("cancel")}
      actions={
        <>
          <Button onClick={() => onAnswer("go on")}>{t("common:buttons.discard")}</Button>
          <Button variant="primary" autoFocus onClick={() => onAnswer("save")}>
            {t("common:buttons.save")}
          </Button>
        </>
      }
    >
      {names.length === 1 ? (
        <p>
          <b>{names[0]}</b> {t("common:unsavedChanges.body")}
        </p>
      ) : (
        <UnsavedFileList names={names} />
      )}
      <strong>{t("common:unsavedChanges.prompt")}</strong>
    </WarningDialog>
  );
}
