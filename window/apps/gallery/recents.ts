const KEY = "vantre.apps.recents";
const MOST = 4;

/** The ids of the apps that were opened last, newest first. */
export function readAppRecents(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? "[]");
    return Array.isArray(stored) ? stored.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}

export function rememberRecentApp(appId: string): void {
  try {
    localStorage.setItem(KEY, JSON.stringify([...new Set([appId, ...readAppRecents()])].slice(0, MOST)));
  } catch {
    // A failure does no harm: the list only decides which app is featured.
  }
}
