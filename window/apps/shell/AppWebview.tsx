/*
 * Gives an app's page a place in the document and covers it with a spinner, a ribbon or a retry
 * button, depending on its phase. The frames belong to `showPage`, outside React, which reports
 * phases and clicked links back through callbacks.
 */
import { useEffect, useRef, useState } from "react";
import { type AppRecord, isDeclaredHost } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, Spinner } from "../../kit";
import { useNotificationQueueStore } from "../../notices";
import { type PagePhase, showPage } from "./openPage";
import styles from "./shell.module.css";

export function AppWebview({ app, url, onReload }: { app: AppRecord; url: string; onReload(): void }) {
  const { t } = useTranslation();
  const place = useRef<HTMLDivElement>(null);
  const [phase, setPhase] = useState<PagePhase>("loading");
  const { id, name, serveMode, dir } = app;
  // Holds the callback of the latest render, so links are judged by the current record and
  // language without the effect having to run again.
  const follow = useRef<(address: string) => void>(null);
  follow.current = (address) => {
    // Opens links only after a click, and only to hosts to which the app may send data anyway.
    if (!navigator.userActivation?.isActive || !/^https?:/.test(address)) return;
    const { hostname } = new URL(address);
    if (isDeclaredHost(hostname, app.detail.networkDomains))
      void window.hostAPI.ipc.invoke("browser:open-external", address).catch(() => {});
    else
      useNotificationQueueStore
        .getState()
        .showTransientToast(t("apps:webview.linkRefused", { name, host: hostname }), "info");
  };
  // Depends on single values and not on `app`, because a refetched record is a new object and
  // would otherwise end the page and lose what was typed. The cleanup is the function that
  // `showPage` returns; it spares a page that `leaveApp` has kept.
  useEffect(() => {
    if (!place.current) return;
    return showPage(place.current, { id, name, serveMode, dir }, url, {
      onPhase: setPhase,
      onLink: (address) => follow.current?.(address),
    });
  }, [id, name, serveMode, dir, url]);
  // The place is rendered in every phase, since the page must load behind the screen.
  return (
    <>
      <div ref={place} className={styles.frames} />
      {phase !== "ready" && (
        <div
          className={phase === "reconnecting" ? styles.ribbon : styles.screen}
          data-testid={`app-webview-${phase}`}
        >
          {phase !== "stopped" && <Spinner label={t("apps:webview.loadingAria")} />}
          {phase === "reconnecting" && t("apps:webview.reconnecting")}
          {(phase === "degraded" || phase === "stopped") && (
            <>
              <p>
                {phase === "degraded"
                  ? t("apps:webview.degradedBody")
                  : t("apps:webview.stoppedBody", { name })}
              </p>
              <Button onClick={onReload}>{t("apps:webview.retryNow")}</Button>
            </>
          )}
        </div>
      )}
    </>
  );
}
