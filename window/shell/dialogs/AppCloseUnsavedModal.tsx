/*
 * Shows the files that the host reports as unsaved and sends back what the user chose. The dialog
 * exists while a list is held in state: the host event fills it, and an answer clears it before
 * the choice goes out on app-close-response. Cancelling the dialog is an answer too, so the host
 * hears of that as well.
 */
import { useState } from "react";
import { getPathSeparator, useCurrentProjectPath } from "../../core";
import { toRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, WarningDialog } from "../../kit";
import { useHostEvent } from "../app/useHostEvent";
import styles from "./AppCloseUnsavedModal.module.css";

/** The program wants to end while files are unsaved: the user decides. */
export function AppCloseUnsavedModal() {
  const { t } = useTranslation();
  const projectPath = useCurrentProjectPath();
  const [unsavedFiles, setUnsavedFiles] = useState<string[]>();
  // The setter gets the event's arguments directly and keeps the first, the file list.
  useHostEvent("show-app-close-unsaved-modal", setUnsavedFiles);

  if (!unsavedFiles) return null;
  const answer = (choice: "save" | "discard" | "cancel") => {
    setUnsavedFiles(undefined);
    window.hostAPI.ipc.send("app-close-response", choice);
  };
  // Without an open project there's no base for a relative path, so the file is shown as it came.
  const shown = (file: string) =>
    projectPath ? toRelativePath(file, projectPath, getPathSeparator()) : file;

  return (
    <WarningDialog
      title={t("fileBrowser:editor.unsavedChanges")}
      onCancel={() => answer("cancel")}
      actions={
        <>
          <Button onClick={() => answer("discard")}>{t("common:buttons.discard")}</Button>
          <Button variant="primary" autoFocus onClick={() => answer("save")}>
            {t("common:buttons.save")}
          </Button>
        </>
      }
    >
      <p>{t("fileBrowser:editor.unsavedFilesPrompt")}</p>
      <ul className={styles.files}>
        {unsavedFiles.map((file) => (
          <li key={file}>{shown(file)}</li>
        ))}
      </ul>
      <strong>{t("fileBrowser:editor.saveBeforeClosing")}</strong>
    </WarningDialog>
  );
}
