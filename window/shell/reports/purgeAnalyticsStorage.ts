const isAnalyticsStorageKey = (key: string): boolean =>
  /^(__)?ph_/.test(key) || key === "app:hasShownAnalyticsPrompt" || key === "app:allowAnalytics";

/** Vantre collects nothing about its use; this removes whatever an analytics library has stored. */
export function purgeAnalyticsStorage(): void {
  for (const name of ["localStorage", "sessionStorage"] as const)
    try {
      for (const key of Object.keys(window[name]).filter(isAnalyticsStorageKey)) window[name].removeItem(key);
    } catch {
      // A storage that can't be reached holds nothing of use to anybody.
    }
}
