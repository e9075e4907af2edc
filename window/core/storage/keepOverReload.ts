/**
 * Keeps a value when the window reloads, until the window is closed. Returns what was kept at the last reload, if
 * anything; `current` gives the value to keep at the next.
 */
export function keepOverReload<Value>(key: string, current: () => Value): Value | undefined {
  globalThis.window?.addEventListener("pagehide", () =>
    sessionStorage.setItem(key, JSON.stringify(current())),
  );
  return JSON.parse(globalThis.sessionStorage?.getItem(key) ?? "null") ?? undefined;
}
