import { create } from "zustand";
import type { AppNotification, AppOpenRequest } from "../../../contract";
import { getCurrentTabStoreActions } from "../../chat";
import { useGlobalStore } from "../../core";
import { subscribeAppsCache } from "../../routines";
import { openStudioTab } from "../../studio";
import { useAppNotificationCards } from "./cardStore";

const MOST_UNREAD = 100;

export const useAppAttentionStore = create(() => ({
  /** the app that the user is looking at */
  visibleAppId: null as string | null,
  /** the app that the apps tab should open */
  request: null as AppOpenRequest | null,
  /** the ids of unread notices, by app */
  unread: new Map<string, string[]>(),
}));
const { getState, setState } = useAppAttentionStore;

/** The number of one app's unread notices, or of all. */
export const useAppUnreadCount = (appId?: string): number =>
  useAppAttentionStore(
    ({ unread }) => (appId ? (unread.get(appId) ?? []) : [...unread.values()].flat()).length,
  );

function forgetNotices(appId: string): void {
  useAppNotificationCards.getState().dismiss(appId);
  const unread = new Map(getState().unread);
  if (unread.delete(appId)) setState({ unread });
}

export function setVisibleAppId(visibleAppId: string | null): void {
  setState({ visibleAppId });
  if (visibleAppId) forgetNotices(visibleAppId);
}

function hearNotice(notice: AppNotification): void {
  const { id, appId, shownAs } = notice;
  const { visibleAppId, unread } = getState();
  const isInApp = shownAs === "in-app";
  if (visibleAppId === appId && (isInApp || document.hasFocus())) return;
  const ids = [...new Set([...(unread.get(appId) ?? []), id])].slice(-MOST_UNREAD);
  setState({ unread: new Map(unread).set(appId, ids) });
  if (isInApp) useAppNotificationCards.getState().show(notice);
}

export function openApp({ appId, path }: AppOpenRequest): void {
  const tabs = getCurrentTabStoreActions()?.getState();
  if (!tabs) return;
  // In the studio, a page may cover the tabs, or no project may be open. `openStudioTab` shows the tab all the same.
  if (useGlobalStore.getState().workspaceMode === "studio") void openStudioTab("apps");
  else tabs.openSingletonTab("apps");
  setState({ request: { appId, path } });
}

export function initAppNotificationListener(): void {
  const lookAgain = () => setVisibleAppId(getState().visibleAppId);
  window.appsAPI.onNotify(hearNotice);
  window.appsAPI.onOpen(openApp);
  window.appsAPI.onWindowFocus(lookAgain);
  window.addEventListener("focus", lookAgain);
  subscribeAppsCache((apps) => {
    for (const appId of getState().unread.keys())
      if (!apps.some(({ id, disabled }) => id === appId && !disabled)) forgetNotices(appId);
  });
}
