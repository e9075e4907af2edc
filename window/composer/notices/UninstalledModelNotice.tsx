import { hostText } from "../../../contract";
import { raise } from "../../bridge";
import { localizeHostText, useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { formatByteSize } from "../../models";
import styles from "./LocalEngineNotice.module.css";

interface UninstalledModelNoticeProps {
  modelName: string;
  /** of the download; nothing for a file that the user had put there */
  bytes: number | undefined;
  onInstall(): void;
}

/** Tells that the chat's model is gone from this machine. */
export function UninstalledModelNotice({ modelName, bytes, onInstall }: UninstalledModelNoticeProps) {
  const { t } = useTranslation();
  return (
    <div role="status" className={styles.notice}>
      <span className={styles.text}>
        <strong>{localizeHostText(hostText("modelUninstalled", { model: modelName }))}</strong>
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
