/*
 * Lists the installed models, with a way to start or uninstall each. The list holds one `armedId`
 * for all rows, so arming the uninstall button of one model disarms that of another. Starting and
 * uninstalling are passed to the parent, which also supplies the models.
 */
import { useState } from "react";
import type { InstalledLocalModel } from "../../../../contract";
import { useTranslation } from "../../../i18n";
import { Button } from "../../../kit";
import { formatByteSize, inLine } from "./amounts";
import styles from "./LocalModelInstallPanel.module.css";
import { Info, RunningMark, UninstallButton } from "./parts";

interface InstalledModelsListProps {
  models: readonly InstalledLocalModel[];
  /**
   * Without a running model no id matches, and every row shows its start button.
   */
  runningModelId?: string | null;
  /**
   * Disables the start and uninstall buttons in all rows, including uninstall for the running
   * model.
   */
  busy: boolean;
  onStart(modelId: string): void;
  onUninstall(modelId: string): void;
}

export function InstalledModelsList({
  models,
  runningModelId,
  busy,
  onStart,
  onUninstall,
}: InstalledModelsListProps) {
  const { t } = useTranslation();
  const [armedId, setArmedId] = useState<string>();
  // Once the armed model has left the list, its id is forgotten; otherwise it would be armed again
  // after a new installation. Setting state while rendering makes React render again at once, and
  // the condition is false by then, so this doesn't loop.
  if (armedId && !models.some(({ modelId }) => modelId === armedId)) setArmedId(undefined);
  return (
    <div>
      <h4 className={styles.title}>{t("settings:models.localInstall.installed.title")}</h4>
      {models.length === 0 && <Info>{t("settings:models.localInstall.installed.empty")}</Info>}
      <ul className={styles.models}>
        {models.map(({ modelId, displayName, quant, bytesOnDisk }) => (
          <li key={modelId} className={styles.row}>
            <div className={styles.model}>
              {displayName}
              <Info>{inLine(quant, formatByteSize(bytesOnDisk))}</Info>
            </div>
            {modelId === runningModelId ? (
              <RunningMark />
            ) : (
              <Button disabled={busy} onClick={() => onStart(modelId)}>
                {t("settings:models.localInstall.installed.start")}
              </Button>
            )}
            <UninstallButton
              modelId={modelId}
              armedId={armedId}
              disabled={busy}
              onArm={setArmedId}
              onUninstall={onUninstall}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}
