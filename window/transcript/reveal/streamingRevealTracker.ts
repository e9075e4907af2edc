import { useSyncExternalStore } from "react";

/** The window event that shows all text at once; a stop raises it. */
export const REVEAL_SKIP_EVENT = "vantre-reveal-skip";

let revealing = 0;
const listeners = new Set<() => void>();
const change = (by: number) => {
  revealing += by;
  for (const listener of [...listeners]) listener();
};

/** How many finished texts of the window are still being revealed. */
export const streamingRevealTracker = {
  /** answers the function that ends it */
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
