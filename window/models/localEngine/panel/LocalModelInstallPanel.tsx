/*
 * Draws the whole panel from one snapshot that `useLocalEngineSnapshot` supplies together with an
 * error and the commands. `Panel` hands parts of that snapshot to the engine's warnings, to one
 * stage and to the list of installed models. Their buttons call the commands, and what those
 * change comes back as a new snapshot, so the components here keep no engine state themselves.
 * Until the first snapshot arrives, a spinner or the error stands in for the body.
 */
import { useId } from "react";
import type { LocalEngineSnapshot, LocalEngineState } from "../../../../contract";
import { localizeHostText, useTranslation } from "../../../i18n";
import { Button, ErrorText, Spinner } from "../../../kit";
import { isActiveInstall } from "./activeInstall";
import { formatByteSize, inLine } from "./amounts";
import { ChoiceView } from "./ChoiceView";
import { InstalledModelsList } from "./InstalledModelsList";
import { InstallView } from "./InstallView";
import styles from "./LocalModelInstallPanel.module.css";
import { Caution, Info, Row } from "./parts";
import { RunningView } from "./RunningView";
import { type LocalEngineCommands, useLocalEngineSnapshot } from "./useLocalEngineSnapshot";

/** The panel where the user installs, starts and stops models on this computer. */
export const LocalModelInstallPanel = () => (window.localLlmAPI ? <Panel api={window.localLlmAPI} /> : null);

/**
 * The exported component checks for the API, so this one can call its hooks unconditionally with a
 * defined `api`.
 */
function Panel({ api }: { api: NonNullable<Window["localLlmAPI"]> }) {
  const { t } = useTranslation();
  const titleId = useId();
  const { snapshot, error, commands } = useLocalEngineSnapshot(api);
  // Stays undefined until a snapshot with disk data arrives; `inLine` then drops it together with
  // its separator.
  const free =
    snapshot?.disk &&
    t("settings:models.localInstall.diskFree", { free: formatByteSize(snapshot.disk.freeBytes) });
  // The error appears below the content instead of replacing it, so the controls stay in reach
  // after a failed command. The list counts as busy during an active install and while the engine
  // is between two states.
  return (
    <section className={styles.panel} aria-labelledby={titleId}>
      <div>
        <h3 id={titleId} className={styles.title}>
          {t("settings:models.localInstall.title")}
        </h3>
        <Info>{inLine(snapshot?.profile?.summary, free)}</Info>
      </div>
      {snapshot ? (
        <>
          <EngineTrouble engine={snapshot.engine} />
          <Stage snapshot={snapshot} commands={commands} />
          <InstalledModelsList
            models={snapshot.installed ?? []}
            runningModelId={snapshot.engine.status === "ready" ? snapshot.engine.modelId : null}
            busy={
              isActiveInstall(snapshot.install) ||
              ["starting", "stopping", "restarting"].includes(snapshot.engine.status)
            }
            onStart={commands.install}
            onUninstall={commands.uninstall}
          />
        </>
      ) : (
        !error && <Spinner size={14} />
      )}
      {error && <ErrorText>{error}</ErrorText>}
    </section>
  );
}

/**
 * Picks one view by precedence: a ready engine, then an active install, then a failed one, then
 * the choice of models. If an install has failed while a model is ready, the running model is
 * therefore shown and not the failure.
 */
function Stage({ snapshot, commands }: { snapshot: LocalEngineSnapshot; commands: LocalEngineCommands }) {
  const { t } = useTranslation();
  const { engine, install, prewarm } = snapshot;
  // The key remounts the view when another model takes over, which discards an uninstall button
  // that was armed for the previous one.
  if (engine.status === "ready")
    return <RunningView key={engine.modelId} engine={engine} prewarm={prewarm} commands={commands} />;
  if (isActiveInstall(install)) return <InstallView install={install} onCancel={commands.cancel} />;
  // Idle and ready installs both end here, so a finished install whose engine has been stopped
  // offers the choice again.
  if (install.phase !== "failed") return <ChoiceView snapshot={snapshot} onInstall={commands.install} />;
  // Resume and retry differ in their label alone; both send the same command with the failed
  // model's id. Cancelling changes nothing locally: this view goes away once the host reports
  // another phase.
  return (
    <>
      {install.error && <ErrorText>{localizeHostText(install.error)}</ErrorText>}
      <Row>
        <Button variant="primary" onClick={() => void commands.install(install.modelId)}>
          {t(
            install.resumable ? "settings:models.localInstall.resume" : "settings:models.localInstall.retry",
          )}
        </Button>
        {/* Leads back to the list of models when trying again doesn't help. */}
        <Button onClick={commands.cancel}>{t("settings:models.localInstall.cancel")}</Button>
      </Row>
    </>
  );
}

/**
 * A notice is independent of the status and can stand beside the restart message. The error and
 * the log output need a crash, so an `error` left in any other status isn't shown here.
 */
function EngineTrouble({ engine: { status, notice, error, logTail = [] } }: { engine: LocalEngineState }) {
  const { t } = useTranslation();
  return (
    <>
      {notice && <Caution>{notice}</Caution>}
      {status === "restarting" && <Caution>{t("settings:models.localInstall.engine.restarting")}</Caution>}
      {status === "crashed" && (
        <ErrorText>
          {error ? localizeHostText(error) : t("settings:models.localInstall.engine.crashed")}
        </ErrorText>
      )}
      {status === "crashed" && logTail.length > 0 && (
        <details className={styles.output}>
          <summary>{t("settings:models.localInstall.engine.showOutput")}</summary>
          <pre>{logTail.join("\n")}</pre>
        </details>
      )}
    </>
  );
}
