/*
 * Keeps the short list of recently picked models, newest first, in React state and in storage.
 * Where a store API exists, the list is loaded from it and follows its change events; otherwise
 * appStorage is read once and written directly. Stored data is checked on each read.
 */
import { useCallback, useEffect, useState } from "react";
import { isRecord, type ModelSelection } from "../../../contract";
import { appStorage, getStoreApi } from "../../core";

export interface RecentModelEntry {
  providerId: string;
  modelId: string;
  /** epoch milliseconds */
  timestamp: number;
}

const KEY = "recentModels";
const RECENT_MODELS_LIMIT = 5;

/**
 * Anything but an array gives an empty list, and a malformed entry is dropped without losing the
 * others.
 */
const readRecentModels = (stored: unknown): RecentModelEntry[] =>
  (Array.isArray(stored) ? stored : [])
    .filter(
      (entry): entry is RecentModelEntry =>
        isRecord(entry) &&
        typeof entry.providerId === "string" &&
        typeof entry.modelId === "string" &&
        typeof entry.timestamp === "number",
    )
    .slice(0, RECENT_MODELS_LIMIT);

/**
 * Removing the pair's old entry before the cut keeps it unique, so picking a listed model again
 * pushes nothing out.
 */
export const withRecentModel = (
  recent: readonly RecentModelEntry[],
  { provider_id: providerId, model_id: modelId }: ModelSelection,
  timestamp = Date.now(),
): RecentModelEntry[] =>
  [
    { providerId, modelId, timestamp },
    ...recent.filter((entry) => entry.providerId !== providerId || entry.modelId !== modelId),
  ].slice(0, RECENT_MODELS_LIMIT);

/** The models that were chosen last in any window, and a function that moves one to the front. */
export function useRecentModels(): [RecentModelEntry[], (model: ModelSelection) => void] {
  const [recent, setRecent] = useState<RecentModelEntry[]>([]);

  useEffect(() => {
    const store = getStoreApi();
    if (!store) return setRecent(readRecentModels(appStorage.getItem(KEY)));
    // A read that ends after unmounting must not set state.
    let isOver = false;
    const take = (stored: unknown) => {
      if (!isOver) setRecent(readRecentModels(stored));
    };
    store.get(KEY).then(take, () => {});
    const unsubscribe = store.onStoreChange(({ key, value }) => key === KEY && take(value));
    return () => {
      isOver = true;
      unsubscribe();
    };
  }, []);

  const remember = useCallback(
    (model: ModelSelection) => {
      const next = withRecentModel(recent, model);
      setRecent(next);
      const store = getStoreApi();
      if (store) store.set(KEY, next).catch(() => {});
      else appStorage.setItem(KEY, next);
    },
    [recent],
  );
  return [recent, remember];
}
