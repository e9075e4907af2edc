import { useEffect } from "react";
import { create } from "zustand";
import { type AppRecord, type Routine, USER_ROUTINES_APP_ID } from "../../../contract";

export type ListedApp = AppRecord & { accent: string };

const APP_ACCENT_PALETTE = ["#4fb39b", "#4e9fb8", "#5e97c9", "#7c8fd0", "#9a8bcb"];

/**
 * The window's copy of the list of apps. `loaded`: a request has succeeded; `asked`: a request has ended, with or
 * without success.
 */
const useAppsCache = create(() => ({ apps: [] as ListedApp[], loaded: false, asked: false }));

function appAccentColor(appId: string): string {
  let hash = 0;
  for (let index = 0; index < appId.length; index++) hash = (hash * 31 + appId.charCodeAt(index)) >>> 0;
  return APP_ACCENT_PALETTE[hash % APP_ACCENT_PALETTE.length];
}

const normalizeApp = (app: AppRecord): ListedApp => ({
  ...app,
  accent: app.accent || appAccentColor(app.id),
});

/** Reloads the list of apps. If that fails, the old list stays. */
export async function loadApps(): Promise<ListedApp[]> {
  const listed = await window.appsAPI.list().catch(() => null);
  useAppsCache.setState({ asked: true, ...(listed && { apps: listed.map(normalizeApp), loaded: true }) });
  return useAppsCache.getState().apps;
}

export const subscribeAppsCache = (listener: (apps: ListedApp[]) => void): (() => void) =>
  useAppsCache.subscribe(({ apps }, before) => apps !== before.apps && listener(apps));

/**
 * The list of apps, updated when the host reports changes. It's also reloaded when the view is shown, to find app
 * folders that the user has added.
 */
export function useAppsList(isShown = true) {
  const { apps, loaded, asked } = useAppsCache();
  useEffect(() => {
    if (isShown) void loadApps();
  }, [isShown]);
  useEffect(() => window.appsAPI.onChanged(() => void loadApps()), []);
  return { apps, loading: !asked, loaded, refresh: loadApps };
}

export const isAppManagedRoutine = ({ app_id }: Pick<Routine, "app_id">): boolean =>
  app_id !== USER_ROUTINES_APP_ID;
