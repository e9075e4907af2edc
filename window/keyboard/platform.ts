/** Whether the user has a Mac. The host can tell, since it runs on the same computer. */
export const isMac = (): boolean =>
  /^(darwin|mac)/i.test(globalThis.window?.hostAPI?.platform || globalThis.navigator?.platform);

export type Keys = string | { mac: string; other: string };

export const keysHere = (keys: Keys): string =>
  typeof keys === "string" ? keys : keys[isMac() ? "mac" : "other"];

/** The key that most shortcuts are pressed with, as an event names it. */
export const modifierKey = (): "Meta" | "Control" => (isMac() ? "Meta" : "Control");
