/** The window has it over reloads and restarts; its address tells it. */
export const windowId = (): string => new URLSearchParams(location.search).get("window") ?? "1";
