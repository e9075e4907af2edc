/*
 * Copies shared flags that other windows change in local storage into this window's global store.
 * The hook debounces `storage` events, and `copyFlag` finds the flag for the key and sets it if
 * its value differs.
 */
import { useEffect } from "react";
import { debounceLatest } from "../../debounceLatest";
import { isSameValue } from "../isSameValue";
import { useGlobalStore } from "../store";
import { SHARED_FLAG_KEYS, type SharedFlag } from "./sharedFlags";

const SETTLE_MS = 100;

/** Follows what other windows write to local storage. Only the main window's root uses this. */
export function useCrossWindowSync(): void {
  useEffect(() => {
    const copy = debounceLatest(copyFlag, SETTLE_MS);
    window.addEventListener("storage", copy);
    return () => {
      copy.cancel();
      window.removeEventListener("storage", copy);
    };
  }, []);
}

function copyFlag({ key, newValue }: StorageEvent): void {
  const flag = (Object.keys(SHARED_FLAG_KEYS) as SharedFlag[]).find((name) => SHARED_FLAG_KEYS[name] === key);
  // A null value means that the key was removed, in which case the store keeps what it has.
  if (!flag || newValue === null) return;
  try {
    const value = JSON.parse(newValue);
    if (!isSameValue(value, useGlobalStore.getState()[flag])) useGlobalStore.setState({ [flag]: value });
  } catch {}
}
