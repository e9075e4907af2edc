import { useEffect, useRef } from "react";

/** For buttons that disappear when they are used: the focus then moves to the next primary button. */
export function useKeptFocus() {
  const area = useRef<HTMLDivElement>(null);
  const isOwed = useRef(false);
  useEffect(() => {
    const focused = document.activeElement;
    if (!isOwed.current || area.current?.contains(focused)) return;
    // The user has moved the focus elsewhere.
    if (focused !== document.body) isOwed.current = false;
    else area.current?.querySelector<HTMLElement>("[data-primary]:enabled")?.focus();
  });
  const keeping = (action: () => void) => () => {
    isOwed.current = area.current?.contains(document.activeElement) ?? false;
    action();
  };
  return { area, keeping };
}
