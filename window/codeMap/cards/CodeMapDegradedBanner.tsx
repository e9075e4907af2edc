/*
 * Shows the text of a notice with the one button that fits it. An unavailable naming model or
 * skipped naming leads to the settings, while the other kinds offer a rebuild, which is disabled
 * as long as isBusy is set.
 */
import { useTranslation } from "../../i18n";
import { Button, WarningIcon } from "../../kit";
import type { CodeMapNotice } from "../status/readStatus";
import { SettingsButton, StaleDot } from "./Card";
import styles from "./cards.module.css";
import { helperOf, noticeText } from "./texts";

interface Props {
  notice: CodeMapNotice;
  onRebuild(): void;
  isBusy: boolean;
  /**
   * The dot is drawn inside the rebuild button, so this has no effect on notices that lead to the
   * settings.
   */
  stale?: boolean;
}

export function CodeMapDegradedBanner({ notice, onRebuild, isBusy, stale }: Props) {
  const { t } = useTranslation();
  const text = noticeText(t, notice);
  return (
    <div role="status" className={styles.banner}>
      <WarningIcon />
      <p title={text}>{text}</p>
      {notice.kind === "naming_model_unavailable" || notice.kind === "naming_skipped" ? (
        <SettingsButton helper={helperOf(notice)} />
      ) : (
        <Button disabled={isBusy} onClick={onRebuild}>
          {t("common:codeMap.rebuildButton")}
          {stale && <StaleDot />}
        </Button>
      )}
    </div>
  );
}
