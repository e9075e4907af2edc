import { writeLocalStorage } from "./writeLocalStorage";

const PREFIX = "app:";

/**
 * Values that the application keeps in local storage, where all windows share them. Storage may be full
 * or hold foreign text: nothing here throws, and what can't be read counts as missing.
 */
export const appStorage = {
  getItem<Value = unknown>(name: string): Value | null {
    return readJson(PREFIX + name) as Value | null;
  },
  setItem(name: string, value: unknown): void {
    writeJson(PREFIX + name, value);
  },
  removeItem(name: string): void {
    removeKey(PREFIX + name);
  },
};

export function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) || "null");
  } catch {
    return null;
  }
}

/** Answers whether there was room for it. */
export function writeJson(key: string, value: unknown): boolean {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else writeLocalStorage(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}

export function removeKey(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {}
}
