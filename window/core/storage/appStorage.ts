import { writeLocalStorage } from "./writeLocalStorage";

const PREFIX = "app:";

/**
 * Values in local storage, which all windows share. Nothing here throws: the storage may be full, and a value
 * that can't be read counts as missing.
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

/** Returns whether there was room for the value. */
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
