/** The window's id from its address. It stays the same after reloads and restarts. */
export const windowId = (): string => new URLSearchParams(location.search).get("window") ?? "1";
