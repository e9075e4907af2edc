import { useCurrentProjectPath } from "../../../core";
import { toSlashRelativePath } from "../../../files";
import { useTranslation } from "../../../i18n";
import { Button, WarningDialog } from "../../../kit";
import type { ClosingAnswer, ClosingQuestion } from "./closeTabs";

interface UnsavedChangesModalProps {
  files: Extract<ClosingQuestion, { kind: "unsavedFile" | "unsavedFiles" }>;
  onAnswer: (answer: ClosingAnswer) => void;
}

/** Asks what becomes of unsaved text when its tab closes. */
export function UnsavedChangesModal({ files, onAnswer }: UnsavedChangesModalProps) {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const cancel = () => onAnswer("cancel");
  const isOneFile = files.kind === "unsavedFile";
  return (
    <WarningDialog
      title={t("chat:message.unsaved")}
      onCancel={cancel}
      actions={
        <>
          <Button onClick={() => onAnswer("go on")}>{t("common:buttons.discard")}</Button>
          {isOneFile ? (
            <Button variant="primary" autoFocus onClick={() => onAnswer("save")}>
              {t("common:buttons.save")}
            </Button>
          ) : (
            <Button autoFocus onClick={cancel}>
              {t("common:buttons.cancel")}
            </Button>
          )}
        </>
      }
    >
      {isOneFile ? (
        <>
          <p>
            <b>{toSlashRelativePath(projectPath, files.path)}</b> {t("common:unsavedChanges.body")}
          </p>
          <strong>{t("common:unsavedChanges.prompt")}</strong>
        </>
      ) : (
        <p>{t("chat:tabs.confirmCloseUnsaved", { count: files.count })}</p>
      )}
    </WarningDialog>
  );
}
