/*
 * Switches between two views of a removed local model: the offer to install it again or pick
 * another, and the progress of a running install. The install is started by the parent through
 * onInstall, but its progress arrives here as events from the local model API, which is also
 * called directly to cancel.
 */
import { useEffect, useState } from "react";
import { hostText, type LocalInstallProgress } from "../../../contract";
import { raise } from "../../bridge";
import { localizeHostText, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { formatByteSize, isActiveInstall } from "../../models";
import styles from "./LocalEngineNotice.module.css";

interface UninstalledModelNoticeProps {
  modelId: string;
  modelName: string;
  /** the size of the download; undefined for a file that the user added */
  bytes: number | undefined;
  onInstall(): void;
}

/** Says that the chat's local model was removed, and shows the progress of installing it again. */
export function UninstalledModelNotice({
  modelId,
  modelName,
  bytes,
  onInstall,
}: UninstalledModelNoticeProps) {
  const { t } = useTranslation();
  // Stays undefined until the first event, so a notice that mounts during an install shows the
  // offer until the next progress event arrives.
  const [progress, setProgress] = useState<LocalInstallProgress>();
  // The value that onProgress returns becomes the effect's cleanup, and the empty list keeps it to
  // one subscription per mount.
  useEffect(() => window.localLlmAPI?.onProgress(setProgress), []);
  // Events name the model they belong to. Those of another model's install must not show up here.
  const install = progress?.modelId === modelId ? progress : undefined;

  // An install that is no longer active falls through to the offer below, which then shows its
  // error, if there is one.
  if (install && isActiveInstall(install))
    return (
      <div className={styles.notice}>
        <span className={styles.text}>
          <strong>{t(`settings:models.localInstall.phase.${install.phase}`)}</strong>{" "}
          {t("settings:models.localInstall.bytesOfTotal", {
            received: formatByteSize(install.receivedBytes),
            total: formatByteSize(install.totalBytes ?? bytes),
          })}
        </span>
        <Button onClick={() => void window.localLlmAPI?.cancel()}>
          {t("settings:models.localInstall.cancel")}
        </Button>
      </div>
    );
  return (
    <div role="status" className={styles.notice}>
      <span className={styles.text}>
        <strong>{localizeHostText(hostText("modelUninstalled", { model: modelName }))}</strong>{" "}
        {localizeHostText(install?.error ?? "")}
      </span>
      {bytes && (
        <Button onClick={onInstall}>
          {t("chat:localEngine.installAgain", { size: formatByteSize(bytes) })}
        </Button>
      )}
      <Button variant="primary" onClick={() => raise("open-model-picker")}>
        {t("chat:localEngine.pickAnother")}
      </Button>
    </div>
  );
}
