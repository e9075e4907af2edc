/*
 * Small elements that the panel's views share. The uninstall button keeps no state: its parent
 * holds the armed id, so arming one button disarms another that gets the same id.
 */
import { useTranslation } from "../../../i18n";
import { Button, styledElement } from "../../../kit";
import styles from "./LocalModelInstallPanel.module.css";

export const Row = styledElement("div", styles.row);
export const Info = styledElement("p", styles.info);
/**
 * The status role makes screen readers announce the text when it changes.
 */
export const Caution = styledElement("p", styles.caution, { role: "status" });

export function RunningMark() {
  const { t } = useTranslation();
  return <span className={styles.running}>{t("settings:models.localInstall.running")}</span>;
}

interface UninstallButtonProps {
  modelId: string;
  /** the model whose button has been pressed once */
  armedId: string | undefined;
  disabled?: boolean;
  /**
   * Undefined disarms.
   */
  onArm(modelId: string | undefined): void;
  onUninstall(modelId: string): void;
}

/** Uninstalls on the second press. */
export function UninstallButton({ modelId, armedId, disabled, onArm, onUninstall }: UninstallButtonProps) {
  const { t } = useTranslation();
  const isArmed = armedId === modelId;
  const press = () => {
    // Disarms before uninstalling, so a failed attempt needs two presses again. `isArmed` keeps
    // its value from this render, so the next line still sees the old state.
    onArm(isArmed ? undefined : modelId);
    if (isArmed) onUninstall(modelId);
  };
  return (
    <Button variant="danger" disabled={disabled} onClick={press}>
      {t(
        isArmed ? "settings:models.localInstall.confirmUninstall" : "settings:models.localInstall.uninstall",
      )}
    </Button>
  );
}
