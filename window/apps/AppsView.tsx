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

/** the host's category for apps without one */
const OTHER = "Other";

/** The apps tab, which shows the gallery or one open app. It stays mounted while another tab is active. */
export function AppsView({ paneId, tab }: StayingTabViewProps) {
  /** a new object for each request, so that the same app can be opened anew */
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
  // When the project changes, this view can be unmounted. The open app is kept for the next view.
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
    // An app that is already open isn't reloaded, because the user would lose what they typed into it.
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
  // If the open app is removed, its place stays empty until the user leaves the tab. Then the gallery returns.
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
