/*
 * Asks for confirmation before a studio project is deleted. The wording depends on whether the
 * project is `external`, and the folder's path is shown in both cases. The deletion itself is left
 * to `deleteProject`.
 */
import { useState } from "react";
import type { StudioProject } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { PathLine } from "../parts/marks";
import { deleteProject } from "../store/projectChanges";
import styles from "./dialogs.module.css";

export function DeleteProjectDialog({ project, onClose }: { project: StudioProject; onClose(): void }) {
  const { t } = useTranslation();
  // Set once and never reset, since the dialog closes when the deletion ends. Meanwhile it blocks
  // both buttons' normal use.
  const [isBusy, setBusy] = useState(false);
  const { name, path, external } = project;
  // Closes the dialog whether the deletion succeeded or not; no result is shown here.
  const confirm = () => {
    setBusy(true);
    void deleteProject(project).finally(onClose);
  };
  // The focus starts on the cancel button, so pressing Enter straight away doesn't delete
  // anything.
  return (
    <ConfirmModal
      title={t("common:studio.delete.title", { name })}
      tone="danger"
      onCancel={onClose}
      actions={
        <>
          <Button autoFocus disabled={isBusy} onClick={onClose}>
            {t("common:studio.delete.cancel")}
          </Button>
          <Button variant="danger" busy={isBusy} onClick={confirm}>
            {t(external ? "common:studio.delete.confirmAdopted" : "common:studio.delete.confirmOwned")}
          </Button>
        </>
      }
    >
      {t(external ? "common:studio.delete.adoptedBody" : "common:studio.delete.ownedBody")}
      <div className={styles.folder}>
        {t("common:studio.delete.folderLabel")}
        <PathLine path={path} />
      </div>
    </ConfirmModal>
  );
}
