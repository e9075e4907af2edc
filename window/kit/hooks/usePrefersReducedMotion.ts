import { useSyncExternalStore } from "react";

let made: MediaQueryList | undefined;

/** Made only once, since it's asked for each word of a reply. The browser keeps it up to date. */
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

/** Whether the system asks for reduced motion. */
export const usePrefersReducedMotion = (): boolean =>
  useSyncExternalStore(subscribe, prefersReducedMotion, () => false);
