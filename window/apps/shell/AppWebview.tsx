import { useEffect, useRef, useState } from "react";
import type { AppRecord } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, Spinner } from "../../kit";
import type { AppWebviewPhase } from "./appWebviewHealth";
import styles from "./shell.module.css";
import { showApp } from "./showApp";

export function AppWebview({ app, url, onReload }: { app: AppRecord; url: string; onReload(): void }) {
  const { t } = useTranslation();
  const place = useRef<HTMLDivElement>(null);
  const [phase, setPhase] = useState<AppWebviewPhase>("loading");
  const { id, name, serveMode } = app;
  useEffect(() => {
    setPhase("loading");
    return place.current ? showApp(place.current, { id, name, serveMode }, url, setPhase) : undefined;
  }, [id, name, serveMode, url]);
  return (
    <>
      <div ref={place} className={styles.frames} />
      {phase !== "ready" && (
        <div
          className={phase === "reconnecting" ? styles.ribbon : styles.screen}
          data-testid={`app-webview-${phase}`}
        >
          <Spinner label={t("apps:webview.loadingAria")} />
          {phase === "reconnecting" && t("apps:webview.reconnecting")}
          {phase === "degraded" && (
            <>
              <p>{t("apps:webview.degradedBody")}</p>
              <Button onClick={onReload}>{t("apps:webview.retryNow")}</Button>
            </>
          )}
        </div>
      )}
    </>
  );
}
