const isAnalyticsStorageKey = (key: string): boolean =>
  /^(__)?ph_/.test(key) || key === "app:hasShownAnalyticsPrompt" || key === "app:allowAnalytics";

/** Vantre collects no usage data. This deletes what an analytics library may have stored. */
export function purgeAnalyticsStorage(): void {
  for (const name of ["localStorage", "sessionStorage"] as const)
    try {
      for (const key of Object.keys(window[name]).filter(isAnalyticsStorageKey)) window[name].removeItem(key);
    } catch {
      // Storage that can't be accessed has nothing to delete.
    }
}
