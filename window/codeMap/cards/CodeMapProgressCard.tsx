/*
 * Shows a running or halted build with its progress and the buttons for its state: stop while it
 * runs, otherwise resume or start over. Both sets of buttons sit in one area, so that useKeptFocus
 * can move the focus from a button that disappears to the primary button that replaces it.
 * Starting over takes a second press, which WaysOn asks for.
 */
import { useState } from "react";
import type { CodeMapBuild, CodeMapCurationFailure } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import type { BuildActions } from "../status/useBuildActions";
import { BuildProgress } from "./BuildProgress";
import { SettingsButton } from "./Card";
import styles from "./cards.module.css";
import { failureKind, pauseReasonText, progressLine, progressTitle } from "./texts";
import { useKeptFocus } from "./useKeptFocus";

interface Props {
  build: CodeMapBuild;
  failure: CodeMapCurationFailure | null;
  actions: BuildActions;
}

/**
 * WaysOn has the build's state as its key, so a change from "paused" to "failed" mounts it again
 * and drops an open question.
 */
export function CodeMapProgressCard({ build, failure, actions }: Props) {
  const { t } = useTranslation();
  const { area, keeping } = useKeptFocus();
  const reason = pauseReasonText(t, build, failure);
  const isStopping = actions.busy === "stop";
  return (
    <section className={`${styles.card} ${styles.progress}`}>
      <h2 aria-live="polite">{t(progressTitle(build))}</h2>
      <BuildProgress build={build} />
      <p className={styles.muted}>{progressLine(t, build)}</p>
      {reason && <p>{reason}</p>}
      <div ref={area} className={styles.actions}>
        {build.state === "building" ? (
          <Button data-primary disabled={isStopping} onClick={keeping(actions.stop)}>
            {t(isStopping ? "common:codeMap.stopping" : "common:buttons.stop")}
          </Button>
        ) : (
          <WaysOn
            key={build.state}
            isKeyRejected={build.state === "failed" && failure !== null && failureKind(failure) === "auth"}
            actions={{ ...actions, start: keeping(actions.start), resume: keeping(actions.resume) }}
          />
        )}
      </div>
    </section>
  );
}

function WaysOn({
  isKeyRejected,
  actions: { busy, start, resume },
}: {
  /**
   * An auth failure at the hosted provider doesn't count here, because failureKind turns it into
   * "account".
   */
  isKeyRejected: boolean;
  actions: BuildActions;
}) {
  const { t } = useTranslation();
  // "cancelled" differs from null in one way: the start-over button takes the focus when it comes
  // back. With null it must not, or it would grab the focus as soon as the build halts.
  const [question, setQuestion] = useState<"open" | "cancelled" | null>(null);
  const isGoingOn = busy === "start" || busy === "resume";
  // The question replaces both buttons, including the focused one. The focus goes to Cancel, so a
  // second Enter doesn't start over by accident.
  if (question === "open")
    return (
      <fieldset
        className={styles.actions}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          // Without this, the same key press would also reach the handlers of the enclosing
          // elements.
          event.stopPropagation();
          setQuestion("cancelled");
        }}
      >
        <legend>{t("common:codeMap.startOverConfirm")}</legend>
        <Button variant="danger" disabled={busy === "start"} onClick={start}>
          {t("common:codeMap.startOver")}
        </Button>
        <Button autoFocus onClick={() => setQuestion("cancelled")}>
          {t("common:buttons.cancel")}
        </Button>
      </fieldset>
    );
  return (
    <>
      {isKeyRejected && <SettingsButton helper={null} />}
      <Button
        autoFocus={question === "cancelled"}
        title={t("common:codeMap.startOverTitle")}
        disabled={isGoingOn}
        onClick={() => setQuestion("open")}
      >
        {t("common:codeMap.startOver")}
      </Button>
      <Button data-primary variant="primary" disabled={isGoingOn} onClick={resume}>
        {t("common:buttons.resume")}
      </Button>
    </>
  );
}
