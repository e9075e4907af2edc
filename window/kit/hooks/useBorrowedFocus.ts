import { type RefObject, useInsertionEffect, useLayoutEffect, useRef } from "react";

/** Moves the focus into a surface that opens, and back to where it was when the surface goes. */
export function useBorrowedFocus(surface: RefObject<HTMLElement | null>): void {
  const before = useRef<Element>(null);
  // After a menu that opened this surface gave its focus back, and before a control inside takes it.
  useInsertionEffect(() => {
    before.current = document.activeElement;
  }, []);
  useLayoutEffect(() => {
    if (!surface.current?.contains(document.activeElement)) surface.current?.focus({ preventScroll: true });
    return () => {
      if (before.current instanceof HTMLElement) before.current.focus({ preventScroll: true });
    };
  }, [surface]);
}
