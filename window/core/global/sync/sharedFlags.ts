import { readJson, writeJson } from "../../storage/appStorage";

/** State that all windows share through local storage, whose events report each change. */
export const SHARED_FLAG_KEYS = {
  isAddingModel: "app:isAddingModel",
  localServerConnectionState: "app:localServerConnectionState",
} as const;
export type SharedFlag = keyof typeof SHARED_FLAG_KEYS;

const FLUSH_MS = 50;
const waiting = new Map<string, unknown>();

/** Collects changes for a short time, so that each key is written only once. */
export function queueLocalStorageWrite(key: string, value: unknown): void {
  if (waiting.size === 0)
    setTimeout(() => {
      for (const [key, value] of waiting) writeJson(key, value);
      waiting.clear();
    }, FLUSH_MS);
  waiting.set(key, value);
}

export const readSharedFlag = <Value>(flag: SharedFlag): Record<string, Value> =>
  (readJson(SHARED_FLAG_KEYS[flag]) || {}) as Record<string, Value>;
