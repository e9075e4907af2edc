import { useEffect, useState } from "react";
import type { AppOpenRequest } from "../../contract";
import { useAppsList } from "../routines";
import type { StayingTabViewProps } from "../workspace";
import { AppsGallery } from "./gallery/AppsGallery";
import { FlowDialogs } from "./gallery/FlowDialogs";
import { rememberRecentApp } from "./gallery/recents";
import { useAppFlows } from "./gallery/useAppFlows";
import { setVisibleAppId, useAppAttentionStore } from "./notifications/attentionStore";
import { AppShell } from "./shell/AppShell";

/** The apps tab: the gallery, or one open app. It stays, hidden, while the pane shows another tab. */
export function AppsView({ tab }: StayingTabViewProps) {
  const { apps, loading } = useAppsList();
  /** a new record for each opening, also of the same app */
  const [opened, setOpened] = useState<AppOpenRequest | null>(null);
  const flows = useAppFlows();
  const isActive = tab !== undefined;
  const appId = opened?.appId ?? null;

  const request = useAppAttentionStore((state) => state.request);
  useEffect(() => {
    if (!request) return;
    useAppAttentionStore.setState({ request: null });
    setOpened(request);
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

  if (apps.some(({ id, disabled }) => id === appId && disabled)) setOpened(null);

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
