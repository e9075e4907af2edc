import { type RefObject, useLayoutEffect, useState } from "react";

/** Moves the focus into a surface that opens, and back to where it was when the surface goes. */
export function useBorrowedFocus(surface: RefObject<HTMLElement | null>): void {
  // Read while rendering: a control of the surface may take the focus before any effect runs.
  const [before] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    if (!surface.current?.contains(document.activeElement)) surface.current?.focus({ preventScroll: true });
    return () => {
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, [surface, before]);
}
