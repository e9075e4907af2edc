/*
 * Shows the model being served, how far its prewarming has come, and the buttons to stop, rewarm
 * or uninstall it. The data comes from the parent's snapshot and the buttons call the parent's
 * commands, so the display changes when a new snapshot arrives. The one piece of local state is
 * the armed uninstall button.
 */
import { useState } from "react";
import type { LocalEngineState, LocalPrewarmState } from "../../../../contract";
import { formatNumber, localizeHostText, useTranslation } from "../../../i18n";
import { Button, Spinner } from "../../../kit";
import { formatPrewarmDuration, inLine, isNumber } from "./amounts";
import styles from "./LocalModelInstallPanel.module.css";
import { Caution, Info, Row, RunningMark, UninstallButton } from "./parts";
import type { LocalEngineCommands } from "./useLocalEngineSnapshot";

interface RunningViewProps {
  engine: LocalEngineState;
  /**
   * Without it, both the warmth line and the rewarm button are left out.
   */
  prewarm?: LocalPrewarmState;
  commands: LocalEngineCommands;
}

/**
 * Expects a ready engine: it shows the running mark without looking at the status.
 */
export function RunningView({
  engine: { modelId, displayName, baseUrl },
  prewarm,
  commands,
}: RunningViewProps) {
  const { t } = useTranslation();
  // Undefined means that nothing is armed. The uninstall button is rendered only with a `modelId`,
  // because two undefined ids would compare as equal and count as armed.
  const [armedId, setArmedId] = useState<string>();
  return (
    <>
      <Row title={baseUrl}>
        <strong className={styles.name}>{displayName || modelId}</strong>
        <RunningMark />
      </Row>
      {prewarm && <Warmth {...prewarm} />}
      <Row>
        <Button onClick={commands.stopEngine}>{t("settings:models.localInstall.stop")}</Button>
        {(prewarm?.status === "warm" || prewarm?.status === "failed") && (
          <Button onClick={commands.rewarm}>{t("settings:models.localInstall.prewarm.rewarm")}</Button>
        )}
        {modelId && (
          <UninstallButton
            modelId={modelId}
            armedId={armedId}
            onArm={setArmedId}
            onUninstall={commands.uninstall}
          />
        )}
      </Row>
    </>
  );
}

/**
 * Handles the statuses one by one, so the order of the returns matters: the details at the end are
 * reached by a warm model alone.
 */
function Warmth({ status, tier, promptTokens, durationMs, detail, error }: LocalPrewarmState) {
  const { t } = useTranslation();
  if (status === "idle") return null;
  if (status === "skipped") return <Info>{detail || t("settings:models.localInstall.prewarm.skipped")}</Info>;
  if (status === "warming")
    return (
      <Row>
        <Spinner size={12} />
        <Info>{t("settings:models.localInstall.prewarm.warming")}</Info>
      </Row>
    );
  // Whatever isn't handled above and isn't warm counts as failed, including a status that the
  // contract might gain later.
  if (status !== "warm")
    return (
      <Caution>{error ? localizeHostText(error) : t("settings:models.localInstall.prewarm.failed")}</Caution>
    );
  // The numbers are tested with `isNumber` and not for truthiness, so a duration of 0 still
  // appears, as "0 ms".
  return (
    <Info>
      <span className={styles.warm}>{t("settings:models.localInstall.prewarm.warm")}</span>
      <br />
      {inLine(
        tier && t(`settings:models.localInstall.prewarm.tier.${tier}`),
        isNumber(promptTokens) &&
          t("settings:models.localInstall.prewarm.tokens", { tokens: formatNumber(promptTokens) }),
        isNumber(durationMs) &&
          t("settings:models.localInstall.prewarm.duration", { duration: formatPrewarmDuration(durationMs) }),
      )}
    </Info>
  );
}
