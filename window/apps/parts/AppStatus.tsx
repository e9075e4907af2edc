/*
 * Turns an app's record into a coloured status label, and offers the checks for whether an app can
 * run and whether it answers. For a runnable app that is served by URL, the label follows a probe
 * through the host, repeated every ten seconds while the label is mounted.
 */
import { useEffect, useState } from "react";
import type { AppRecord } from "../../../contract";
import { useAppsTranslation } from "../../routines";
import styles from "./parts.module.css";

const LOOKS = {
  starting: ["starting", "info"],
  serving: ["serving", "success"],
  degraded: ["reconnecting", "warn"],
  backoff: ["restarting", "warn"],
  failed: ["crashed", "error"],
  idle: ["idle", "muted"],
  ready: ["ready", "success"],
  disabled: ["disabled", "muted"],
  unavailable: ["unavailable", "warn"],
  checking: ["checking", "muted"],
  live: ["live", "success"],
  offline: ["offline", "muted"],
} as const;
const PROBE_EVERY_MS = 10_000;

export const isRunnable = ({ status, disabled }: AppRecord): boolean => status === "ready" && !disabled;

/**
 * A rejected call counts as not ready, so callers need no error handling of their own.
 */
export const probeApp = (appId: string): Promise<boolean> =>
  window.appsAPI.health(appId).then(
    ({ ready }) => ready,
    () => false,
  );

/** The host checks the address, because the window isn't allowed to make requests to other servers. */
function useUrlLiveness(appId: string | false) {
  const [liveness, setLiveness] = useState<"checking" | "live" | "offline">("checking");
  useEffect(() => {
    if (!appId) return;
    const probe = () => probeApp(appId).then((isLive) => setLiveness(isLive ? "live" : "offline"));
    void probe();
    const timer = setInterval(probe, PROBE_EVERY_MS);
    return () => clearInterval(timer);
  }, [appId]);
  // Gives false for an app that isn't probed, which lets the caller fall through to `runtime`.
  return appId && liveness;
}

export function AppStatus({ app }: { app: AppRecord }) {
  const t = useAppsTranslation();
  const liveness = useUrlLiveness(app.serveMode === "url" && isRunnable(app) && app.id);
  // The first match wins: a disabled app shows "disabled" whatever its status, and a runnable URL
  // app shows its liveness even if it has a `runtime`.
  const [label, tone] =
    LOOKS[
      app.disabled ? "disabled" : app.status !== "ready" ? "unavailable" : liveness || app.runtime || "ready"
    ];
  return (
    <span className={styles.status} data-tone={tone}>
      {t(`apps:status.${label}`)}
    </span>
  );
}
