import { useSyncExternalStore } from "react";

const query = () =>
  typeof window !== "undefined" && typeof window.matchMedia === "function"
    ? window.matchMedia("(prefers-reduced-motion: reduce)")
    : null;

const subscribe = (onChange: () => void) => {
  const preference = query();
  preference?.addEventListener("change", onChange);
  return () => preference?.removeEventListener("change", onChange);
};

export const prefersReducedMotion = (): boolean => query()?.matches ?? false;

/** Whether the system asks for reduced motion. */
export const usePrefersReducedMotion = (): boolean =>
  useSyncExternalStore(subscribe, prefersReducedMotion, () => false);
