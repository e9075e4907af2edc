/*
 * Three cards that show parts of the runner's state: Docker availability, the workspace folder and
 * the sessions in progress. They keep no state of their own, and their buttons call the runner's
 * actions directly. The workspace and session cards render nothing until there is something to
 * show.
 */
import { formatNumber, useTranslation } from "../../i18n";
import { Button, CheckIcon, CloseIcon, Spinner } from "../../kit";
import styles from "../benchmarks.module.css";
import { Section } from "../parts";
import type { SweBenchRunner } from "./useSweBenchRunner";

type Props = { runner: SweBenchRunner };

function formatByteSize(bytes: number): string {
  // Each unit is 2^10 of the one before. For 1536 bytes, log2 is about 10.6, so the power is 1 and
  // the result 1.5 KB. Zero is handled apart because its logarithm is -Infinity, and the cap of 3
  // keeps larger sizes in GB.
  const power = bytes ? Math.min(3, Math.floor(Math.log2(bytes) / 10)) : 0;
  return `${formatNumber(bytes / 1024 ** power, { maximumFractionDigits: 1, useGrouping: false })} ${["B", "KB", "MB", "GB"][power]}`;
}

export function DockerStatusCard({ runner: { dockerStatus, isDockerReady, checkDocker } }: Props) {
  const { t } = useTranslation();
  // A missing dockerStatus means that there is no answer yet: the card shows a spinner, hides this
  // text and disables the refresh button. An empty error message falls back to the general one.
  const state = isDockerReady
    ? t("settings:benchmark.dockerReady")
    : dockerStatus?.error || t("settings:benchmark.dockerNotAvailable");
  const Mark = isDockerReady ? CheckIcon : CloseIcon;
  return (
    <Section title={t("settings:benchmark.requirementsTitle")}>
      <div className={styles.row}>
        {dockerStatus ? <Mark size={16} data-tone={isDockerReady ? "success" : "error"} /> : <Spinner />}
        <span className={styles.grows} role="status">
          {t("settings:benchmark.dockerStatusPrefix")} {dockerStatus && state}{" "}
          {dockerStatus?.version && <span data-tone="idle">v{dockerStatus.version}</span>}
        </span>
        <Button disabled={!dockerStatus} onClick={checkDocker}>
          {t("common:buttons.refresh")}
        </Button>
      </div>
      {dockerStatus && !isDockerReady && (
        <p className={styles.note}>{t("settings:benchmark.dockerRequiredMessage")}</p>
      )}
    </Section>
  );
}

export function WorkspaceDirectoryCard({ runner }: Props) {
  const { t } = useTranslation();
  if (!runner.workspace) return null;
  // The stats may be missing while the folder is known; the path and both buttons are shown
  // regardless.
  const { baseDir, stats } = runner.workspace;
  return (
    <Section title={t("settings:benchmark.workspaceTitle")}>
      <div className={styles.row}>
        <div className={styles.grows}>
          {t("settings:benchmark.workspaceDirectoryLabel")}
          <p className={styles.path}>{baseDir}</p>
          {stats && (
            <p className={styles.note}>
              {stats.workspaceCount} {t("settings:benchmark.workspacesCount")} (
              {formatByteSize(stats.totalSizeBytes)})
            </p>
          )}
        </div>
        <Button onClick={runner.openWorkspaceInFinder}>{t("common:accessibility.open")}</Button>
        <Button onClick={runner.selectWorkspaceDirectory}>{t("common:buttons.change")}</Button>
      </div>
    </Section>
  );
}

export function ActiveSessionsCard({ runner: { activeSessions, endSession } }: Props) {
  const { t } = useTranslation();
  if (!activeSessions.length) return null;
  // Only a null or undefined windowId becomes a dash, so a window with the id 0 still shows its
  // number.
  return (
    <Section title={t("settings:runSweBenchmark.activeSessionsCount", { count: activeSessions.length })}>
      {activeSessions.map(({ sessionId, instanceId, status, windowId }) => (
        <div key={sessionId} className={styles.row}>
          <div className={styles.grows}>
            <p className={styles.path}>{instanceId}</p>
            <p className={styles.note}>
              {t("settings:benchmark.sessionStatusPrefix")} {status} |{" "}
              {t("settings:benchmark.sessionWindowPrefix")} {windowId ?? "-"}
            </p>
          </div>
          <Button onClick={() => endSession(sessionId)}>{t("common:buttons.end")}</Button>
        </div>
      ))}
    </Section>
  );
}
