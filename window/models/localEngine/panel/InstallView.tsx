/*
 * Shows a running installation with its phase, progress, files and a cancel button. It keeps no
 * state: everything comes from `install`, and cancelling is left to `onCancel`.
 */
import { useTranslation } from "../../../i18n";
import { Button, ProgressBar } from "../../../kit";
import type { ActiveInstall } from "./activeInstall";
import { formatByteRate, formatByteSize, isNumber } from "./amounts";
import styles from "./LocalModelInstallPanel.module.css";
import { Info, Row } from "./parts";

export function InstallView({ install, onCancel }: { install: ActiveInstall; onCancel(): void }) {
  const { t } = useTranslation();
  // `fraction` is a share of one, so 0.25 fills the bar to 25 percent; if it isn't a number, the
  // bar gets no percentage. A null `bytesPerSecond` hides the rate, while 0 is shown. An adopted
  // file whose integrity is "size-only" gets a text of its own below; other files are described by
  // their state.
  const { phase, message, fraction, receivedBytes, totalBytes, bytesPerSecond, files } = install;
  const label = t(`settings:models.localInstall.phase.${phase}`);
  return (
    <>
      <div>
        <strong className={styles.name}>{label}</strong>
        {message && <Info>{message}</Info>}
      </div>
      <ProgressBar label={label} percent={isNumber(fraction) ? 100 * fraction : undefined} />
      {phase === "downloading" && (
        <Info className={styles.apart}>
          <span>
            {t("settings:models.localInstall.bytesOfTotal", {
              received: formatByteSize(receivedBytes),
              total: formatByteSize(totalBytes),
            })}
          </span>
          {bytesPerSecond !== null && <span>{formatByteRate(bytesPerSecond)}</span>}
        </Info>
      )}
      {files.map(({ fileName, state, integrity }) => (
        <Info key={fileName} className={styles.apart}>
          <span>{fileName}</span>
          <span>
            {t(
              `settings:models.localInstall.file.${state === "adopted" && integrity === "size-only" ? "adoptedSizeOnly" : state}`,
            )}
          </span>
        </Info>
      ))}
      <Row>
        <Button onClick={onCancel}>{t("settings:models.localInstall.cancel")}</Button>
      </Row>
    </>
  );
}
