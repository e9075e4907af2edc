import { useEffect } from "react";
import { create } from "zustand";
import { type AppRecord, type Routine, USER_ROUTINES_APP_ID } from "../../../contract";

export type ListedApp = AppRecord & { accent: string };

const APP_ACCENT_PALETTE = ["#4fb39b", "#4e9fb8", "#5e97c9", "#7c8fd0", "#9a8bcb"];

/** The window's one copy of the list of apps. `loaded`: a listing has succeeded; `asked`: one has ended. */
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

/** Lists the apps anew. When that fails, the last list stays. */
export async function loadApps(): Promise<ListedApp[]> {
  const listed = await window.appsAPI.list().catch(() => null);
  useAppsCache.setState({ asked: true, ...(listed && { apps: listed.map(normalizeApp), loaded: true }) });
  return useAppsCache.getState().apps;
}

/** Answers the function that ends it. */
export const subscribeAppsCache = (listener: (apps: ListedApp[]) => void): (() => void) =>
  useAppsCache.subscribe(({ apps }, before) => apps !== before.apps && listener(apps));

/** The apps for a view; they follow the host. Folders that were put among the local copies are found when it's shown. */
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
