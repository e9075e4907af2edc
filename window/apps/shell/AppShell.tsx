/*
 * Shows one opened app with a bar to go back, a rail to switch between runnable apps, and the
 * app's page or the reason why it didn't start. The parent owns the choice: going back, switching
 * and retrying all call `onOpen`, and the new request comes back as `opened`. `OpenApp` then asks
 * the host for the address and moves from the loading screen to the page or the failure screen.
 */
import { useEffect, useRef, useState } from "react";
import type { AppOpenRequest, AppRecord, AppResult } from "../../../contract";
import { raise } from "../../bridge";
import { getErrorMessage, getHostErrorMessage } from "../../core";
import {
  AppIcon,
  ArrowLeftIcon,
  Button,
  IconButton,
  PlusIcon,
  Spinner,
  takeLostFocus,
  WarningIcon,
} from "../../kit";
import { useAppsTranslation } from "../../routines";
import { isRunnable } from "../parts/AppStatus";
import { AppTile } from "../parts/AppTile";
import { AppWebview } from "./AppWebview";
import styles from "./shell.module.css";
import { appFixPrompt, appStartDetails, appStartHint, resolveAppPath } from "./startFailure";

interface AppShellProps {
  apps: AppRecord[];
  /**
   * Compared by identity in `OpenApp`: a new object loads the app again, even with the same
   * `appId`.
   */
  opened: AppOpenRequest;
  /**
   * While this is false, Escape isn't listened for.
   */
  isActive: boolean;
  /** null goes back to the gallery */
  onOpen(request: AppOpenRequest | null): void;
  onInstall(): void;
}

/**
 * Defined outside the component so that its identity is stable. React then calls it when a button
 * becomes the current one, not at every render, and passes null when the ref is detached.
 */
const scrollIntoView = (button: HTMLElement | null) => button?.scrollIntoView({ block: "nearest" });

export function AppShell({ apps, opened, isActive, onOpen, onInstall }: AppShellProps) {
  const t = useAppsTranslation();
  const { appId } = opened;
  // Undefined once the app is gone from the list. The shell still renders, and `OpenApp` handles
  // the missing record.
  const app = apps.find(({ id }) => id === appId);
  const shell = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (!isActive) return;
    const closeOnEscape = ({ key, target, defaultPrevented }: KeyboardEvent) => {
      // Escape closes the app only if it isn't meant for a menu, a dialog or another pane. Closing loses what was typed
      // into the app.
      const isHere = target === document.body || shell.current?.contains(target as Node);
      // The body counts as inside the shell, because key events go there when no element has the
      // focus. A handler that has already used the key marks it with `preventDefault`, and an
      // `inert` ancestor means that the shell can't be used at the moment.
      if (key === "Escape" && isHere && !defaultPrevented && !shell.current?.closest("[inert]")) onOpen(null);
    };
    document.addEventListener("keydown", closeOnEscape);
    return () => document.removeEventListener("keydown", closeOnEscape);
  }, [isActive, onOpen]);

  return (
    <div ref={shell} className={styles.shell}>
      <div className={styles.bar}>
        <Button ref={takeLostFocus} variant="quiet" data-testid="app-back" onClick={() => onOpen(null)}>
          <ArrowLeftIcon size={14} /> {t("apps:appShell.back")}
        </Button>
        {app && <AppTile app={app} size={22} />}
        <strong>{app?.name}</strong>
      </div>
      <nav className={styles.rail} aria-label={t("apps:rail.label")}>
        <IconButton
          icon={AppIcon}
          label={t("apps:rail.allApps")}
          data-testid="rail-all-apps"
          onClick={() => onOpen(null)}
        />
        <div className={styles.railApps}>
          {apps.filter(isRunnable).map((one) => (
            <button
              type="button"
              key={one.id}
              ref={one === app ? scrollIntoView : undefined}
              title={one.name}
              aria-label={one.name}
              aria-current={one === app}
              data-testid={`rail-app-${one.id}`}
              onClick={() => one !== app && onOpen({ appId: one.id })}
            >
              <AppTile app={one} size={34} showsUnread />
            </button>
          ))}
        </div>
        <IconButton
          icon={PlusIcon}
          label={t("apps:rail.addApp")}
          data-testid="rail-add"
          onClick={onInstall}
        />
      </nav>
      <div className={styles.area}>
        <OpenApp app={app} opened={opened} onRetry={() => onOpen({ appId })} />
      </div>
    </div>
  );
}

/**
 * Each answer is stored with the request it belongs to and is used only while that request is
 * still `opened`. Retrying works through this: `onOpen({ appId })` makes a new object, so the old
 * answer no longer matches, the loading screen returns and the effect asks again. The retry leaves
 * out `path`, so it opens the app's start address.
 */
function OpenApp({ app, opened, onRetry }: { app?: AppRecord; opened: AppOpenRequest; onRetry(): void }) {
  const t = useAppsTranslation();
  const [answer, setAnswer] = useState<{ to: AppOpenRequest; result: AppResult<{ url: string }> }>();
  // After an app is removed, its last known folder is kept, so that the address isn't requested again.
  const dir = useRef<string>(undefined);
  // Written during the render, so the dependency list below already sees a new folder in the same
  // pass.
  dir.current = app?.dir ?? dir.current;
  // biome-ignore lint/correctness/useExhaustiveDependencies: an app that was replaced may have another address
  useEffect(() => {
    // Belongs to one run of the effect. An answer that arrives after the request or folder has
    // changed is dropped and can't replace a newer one. A rejected call becomes a failed result,
    // since otherwise the loading screen would stay for good.
    let isWanted = true;
    void window.appsAPI
      .resolveUrl(opened.appId)
      .catch((error) => ({ ok: false as const, error: getErrorMessage(error) }))
      .then((result) => isWanted && setAnswer({ to: opened, result }));
    return () => {
      isWanted = false;
    };
  }, [opened, dir.current]);

  const name = app?.name ?? t("apps:appShell.fallbackName");
  if (answer?.to !== opened)
    return (
      <div className={styles.screen} data-testid="app-loading">
        <AppTile app={app ?? { name }} size={48} />
        <h2>{t("apps:appShell.starting", { name })}</h2>
        <p>{t("apps:appShell.startingBody")}</p>
        <Spinner />
      </div>
    );

  const { result } = answer;
  // The host may have given an address before the app crashed, so `runtime` is checked as well. If
  // the app was removed after a good answer, nothing is rendered. The folder as key mounts a new
  // view for a reinstalled app.
  if (result.ok && app?.runtime !== "failed")
    return (
      app && (
        <AppWebview
          key={app.dir}
          app={app}
          url={resolveAppPath(result.url, opened.path)}
          onReload={onRetry}
        />
      )
    );

  // With a good result, this point is reached only when `runtime` is "failed", so the message
  // comes from the record. An empty message also gets the general text.
  const error = (result.ok ? app?.error : result.error) || t("apps:appShell.failedToStart");
  const fix = () => {
    const title = t("apps:fix.chatTitle", { name: app?.name ?? "the app" });
    raise("chat:start-new", { title, prompt: appFixPrompt(app, error), autoSend: true });
  };
  return (
    <div role="alert" className={styles.screen} data-testid="app-failed">
      <WarningIcon size={28} className={styles.warning} />
      <h2>{t("apps:appShell.couldNotStart", { name })}</h2>
      <p>{t(`apps:startHint.${appStartHint(error)}`)}</p>
      <details>
        <summary>{t("apps:appShell.showTechnicalDetails")}</summary>
        <pre>{getHostErrorMessage(appStartDetails(error))}</pre>
      </details>
      <div className={styles.buttons}>
        <Button variant="primary" data-testid="app-fix-ai" onClick={fix}>
          {t("apps:appShell.fixWithAi")}
        </Button>
        <Button data-testid="app-retry" onClick={onRetry}>
          {t("apps:actions.tryAgain")}
        </Button>
      </div>
    </div>
  );
}
