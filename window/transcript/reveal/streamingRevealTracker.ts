import { useSyncExternalStore } from "react";

/** The window event that shows all text at once. Stopping a reply raises it. */
export const REVEAL_SKIP_EVENT = "vantre-reveal-skip";

let revealing = 0;
const listeners = new Set<() => void>();
const change = (by: number) => {
  revealing += by;
  for (const listener of [...listeners]) listener();
};

/** Counts the complete texts of the window that are still being revealed. */
export const streamingRevealTracker = {
  /** returns the function that ends the count of this text */
  begin(): () => void {
    change(1);
    let hasEnded = false;
    return () => {
      if (!hasEnded) change(-1);
      hasEnded = true;
    };
  },
  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
  isRevealing: (): boolean => revealing > 0,
};

export const useIsRevealing = (): boolean =>
  useSyncExternalStore(streamingRevealTracker.subscribe, streamingRevealTracker.isRevealing);
