import { useEffect, useRef } from "react";

/** For buttons that make way for others when they are used: the keyboard goes on to the next primary one. */
export function useKeptFocus() {
  const area = useRef<HTMLDivElement>(null);
  const isOwed = useRef(false);
  useEffect(() => {
    const focused = document.activeElement;
    if (!isOwed.current || area.current?.contains(focused)) return;
    // The user has gone elsewhere.
    if (focused !== document.body) isOwed.current = false;
    else area.current?.querySelector<HTMLElement>("[data-primary]:enabled")?.focus();
  });
  const keeping = (action: () => void) => () => {
    isOwed.current = area.current?.contains(document.activeElement) ?? false;
    action();
  };
  return { area, keeping };
}
