/*
 * Puts the question of ending to the user and sends the answer to the host. The host event fills
 * the state with its arguments, from which the component builds one of two dialogs: a plain
 * confirmation if no files are unsaved, or a warning that lists them and offers to save. Either an
 * answer here or the app-close-answered event clears the state.
 */
import { useState } from "react";
import type { Events } from "../../../contract";
import { getPathSeparator, getProjectStoreState } from "../../core";
import { toRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal, WarningDialog } from "../../kit";
import { UnsavedFileList } from "../../workspace";
import { useHostEvent } from "../app/useHostEvent";
import { workTexts } from "./workTexts";

/**
 * The event's argument list as a tuple: the unsaved files, then what ends and which work is under
 * way.
 */
type Asked = Parameters<Events["show-app-close-unsaved-modal"]>;

/**
 * Asks before the program or a window ends, if work would be lost. All windows show the question until it's
 * answered in one of them.
 */
export function EndQuestion() {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<Asked>();
  useHostEvent("show-app-close-unsaved-modal", (...question) => setAsked(question));
  // Closes the question here when it was answered in another window.
  useHostEvent("app-close-answered", () => setAsked(undefined));
  if (!asked) return null;

  const answer = (choice: "save" | "discard" | "cancel") => {
    setAsked(undefined);
    window.hostAPI.ipc.send("app-close-response", choice);
  };
  const [files, { ends, work }] = asked;
  // Any end other than the program's gets the restart texts. If the program ends with two
  // generations under way, lost is the quitBody sentence for a count of 2.
  const lost = workTexts(t, ends === "program" ? "quit" : "restart", work);

  // With nothing to save there are two choices, and going ahead is sent as discard.
  if (files.length === 0)
    return (
      <ConfirmModal
        comesByItself
        title={t("common:app.switchProjectTitle")}
        onCancel={() => answer("cancel")}
        actions={
          <>
            <Button autoFocus onClick={() => answer("cancel")}>
              {t("common:app.switchProjectStay")}
            </Button>
            <Button variant="danger" onClick={() => answer("discard")}>
              {t(ends === "program" ? "common:appMenu.quitAnyway" : "common:auth.restartAnyway")}
            </Button>
          </>
        }
      >
        {lost}
      </ConfirmModal>
    );

  const projectPath = getProjectStoreState()?.currentProjectPath;
  const shown = (file: string) =>
    projectPath ? toRelativePath(file, projectPath, getPathSeparator()) : file;
  return (
    <WarningDialog
      comesByItself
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
      {lost && <p>{lost}</p>}
      <UnsavedFileList names={files.map(shown)} />
      <strong>{t("fileBrowser:editor.saveBeforeClosing")}</strong>
    </WarningDialog>
  );
}
