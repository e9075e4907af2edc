/*
 * Asks before working files are discarded, and offers stashing them as a way to keep the changes.
 * The text is put together from what the targets contain: files to restore, conflicts and new
 * files each add their own sentence.
 */
import type { GitWorkingFile } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Button, ConfirmModal, WarningIcon } from "../../../kit";
import { EndOfText } from "../pieces";
import styles from "./changes.module.css";

/**
 * With eight targets, six paths are listed and the remaining two are given as a number.
 */
const LISTED = 6;

interface DiscardConfirmModalProps {
  targets: GitWorkingFile[];
  /**
   * The dialog doesn't close itself. Whichever of the three callbacks is called, the owner has to
   * unmount it.
   */
  onCancel: () => void;
  onConfirm: () => void;
  onStashInstead: () => void;
}

export function DiscardConfirmModal({
  targets,
  onCancel,
  onConfirm,
  onStashInstead,
}: DiscardConfirmModalProps) {
  const { t } = useTranslation();
  // Untracked files have no version in Git to go back to, so they get a separate sentence. Three
  // targets with one untracked give `created` 1 and `restored` 2.
  const created = targets.filter(({ kind }) => kind === "untracked").length;
  const restored = targets.length - created;
  // Unmerged files are counted in `restored` too; this only adds a sentence about the conflicts.
  const isInConflict = targets.some(({ kind }) => kind === "unmerged");
  return (
    <ConfirmModal
      tone="danger"
      title={
        <>
          <WarningIcon /> {t("common:sourceControl.discardTitle")}
        </>
      }
      onCancel={onCancel}
      actions={
        <>
          <Button autoFocus onClick={onCancel}>
            {t("common:buttons.cancel")}
          </Button>
          <Button onClick={onStashInstead}>{t("common:sourceControl.stashInstead")}</Button>
          <Button variant="danger" onClick={onConfirm}>
            {t("common:sourceControl.discardConfirm")}
          </Button>
        </>
      }
    >
      {restored > 0 && `${t("common:sourceControl.discardBody", { count: restored })} `}
      {isInConflict && `${t("common:sourceControl.discardConflicts")} `}
      {restored > 0 && `${t("common:sourceControl.discardIrreversible")} `}
      {created > 0 && t("common:sourceControl.discardNewFiles", { count: created })}
      <div className={styles.targets}>
        {targets.slice(0, LISTED).map(({ path }) => (
          <EndOfText key={path} text={path} />
        ))}
        {targets.length > LISTED && t("common:sourceControl.andMore", { count: targets.length - LISTED })}
      </div>
    </ConfirmModal>
  );
}
