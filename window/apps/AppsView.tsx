import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { AppOpenRequest } from "../../contract";
import { useTabActions } from "../chat";
import { useAppsList, useAppsTranslation } from "../routines";
import { useAreTabsCovered } from "../studio";
import type { StayingTabViewProps } from "../workspace";
import { AppsGallery } from "./gallery/AppsGallery";
import { FlowDialogs } from "./gallery/FlowDialogs";
import { rememberRecentApp } from "./gallery/recents";
import { useAppFlows } from "./gallery/useAppFlows";
import { setVisibleAppId, useAppAttentionStore } from "./notifications/attentionStore";
import { AppShell } from "./shell/AppShell";
import { leaveApp, takeLeftApp } from "./shell/openPage";

/** what the host calls the category of an app that names none */
const OTHER = "Other";

/** The apps tab: the gallery, or one open app. It stays, hidden, while the pane shows another tab. */
export function AppsView({ paneId, tab }: StayingTabViewProps) {
  /** a new record for each opening, also of the same app */
  const [opened, setOpened] = useState<AppOpenRequest | null>(null);
  const flows = useAppFlows();
  const areTabsCovered = useAreTabsCovered();
  const isActive = tab !== undefined && !areTabsCovered;
  const t = useAppsTranslation();
  const { apps: listed, loading, loaded } = useAppsList(isActive);
  const apps = useMemo(() => {
    const other = t("apps:toolbar.categoryOther");
    return listed.map((app) => (app.category === OTHER ? { ...app, category: other } : app));
  }, [listed, t]);
  const appId = opened?.appId ?? null;

  const { getTabsForPane } = useTabActions();
  const latest = useRef({ opened, paneId, getTabsForPane });
  latest.current = { opened, paneId, getTabsForPane };
  // Another project may have no such tab: then this view goes, and comes back with the tab.
  useLayoutEffect(() => {
    setOpened((request) => request ?? takeLeftApp());
    return () => {
      const { opened, paneId, getTabsForPane } = latest.current;
      if (opened && getTabsForPane(paneId).some(({ type }) => type === "apps")) leaveApp(opened);
    };
  }, []);

  const request = useAppAttentionStore((state) => state.request);
  useEffect(() => {
    if (!request) return;
    useAppAttentionStore.setState({ request: null });
    // An app that is open stays as it is: loading it anew would cost what was typed into it.
    setOpened((open) => (open?.appId === request.appId && !request.path ? open : request));
  }, [request]);

  useEffect(() => {
    if (!appId) return;
    rememberRecentApp(appId);
    return () => void window.appsAPI.releaseServer(appId).catch(() => {});
  }, [appId]);

  useEffect(() => {
    setVisibleAppId(isActive ? appId : null);
    return () => setVisibleAppId(null);
  }, [isActive, appId]);

  const openApp = apps.find(({ id }) => id === appId);
  // A removed app's place stays empty while the user looks at it; after that, the gallery is back.
  if (openApp ? openApp.disabled : opened && loaded && !isActive) setOpened(null);

  const open = (appId: string) => setOpened({ appId });
  return (
    <>
      {opened && (
        <AppShell
          apps={apps}
          opened={opened}
          isActive={isActive}
          onOpen={setOpened}
          onInstall={flows.startInstall}
        />
      )}
      {!loading && <AppsGallery apps={apps} flows={flows} isHidden={opened !== null} onOpen={open} />}
      {isActive && <FlowDialogs flows={flows} />}
    </>
  );
}
