import { useSyncExternalStore } from "react";

let made: MediaQueryList | undefined;

/** Created only once, since it's read for each word of a reply. The browser keeps its value up to date. */
function query(): MediaQueryList | undefined {
  made ??= globalThis.window?.matchMedia?.("(prefers-reduced-motion: reduce)");
  return made;
}

const subscribe = (onChange: () => void) => {
  const preference = query();
  preference?.addEventListener("change", onChange);
  return () => preference?.removeEventListener("change", onChange);
};

export const prefersReducedMotion = (): boolean => query()?.matches ?? false;

export const usePrefersReducedMotion = (): boolean =>
  useSyncExternalStore(subscribe, prefersReducedMotion, () => false);
