/*
 * Renders the question that useProjectSwitch raises before a project is left. While atRisk is
 * empty nothing is shown; otherwise its two counts choose the title, the sentences and whether a
 * save button appears. The buttons call back into the hook, so the component keeps no state of its
 * own.
 */
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal } from "../../kit";
import { useProjectSwitch } from "../app/projectSwitch";

/** Asks before leaving a project if a reply or unsaved text would be lost. */
export function SwitchProjectConfirmModal() {
  const { t } = useTranslation();
  const { atRisk, leave, saveAndLeave, stay } = useProjectSwitch();
  if (!atRisk) return null;
  const { streamingCount, unsavedCount } = atRisk;
  // A count of 0 yields false, which the filter below drops: with no streams and 2 unsaved texts
  // the body is one sentence, without a stray space.
  const losses = [
    streamingCount > 0 && t("common:app.switchProjectBody", { count: streamingCount }),
    unsavedCount > 0 && t("common:app.switchProjectUnsaved", { count: unsavedCount }),
  ];
  return (
    <ConfirmModal
      title={
        streamingCount > 0 ? t("common:app.switchProjectTitle") : t("common:app.switchProjectTitleUnsaved")
      }
      onCancel={stay}
      testIds={{ backdrop: "switch-project-backdrop", dialog: "switch-project-modal" }}
      actions={
        <>
          <Button autoFocus data-testid="switch-project-cancel" onClick={stay}>
            {t("common:app.switchProjectStay")}
          </Button>
          <Button variant="danger" data-testid="switch-project-confirm" onClick={leave}>
            {t("common:app.switchProjectLeave")}
          </Button>
          {unsavedCount > 0 && (
            <Button variant="primary" onClick={() => void saveAndLeave()}>
              {t("common:app.switchProjectSave")}
            </Button>
          )}
        </>
      }
    >
      <span data-testid="switch-project-body">{losses.filter(Boolean).join(" ")}</span>
    </ConfirmModal>
  );
}
