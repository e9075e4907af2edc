import { type RefObject, useInsertionEffect, useLayoutEffect, useRef } from "react";
import { holdKeyboard } from "../../keyboard";

/**
 * Moves the focus into a surface when it opens, and back when it closes. Meanwhile, shortcuts don't affect
 * anything behind it.
 */
export function useBorrowedFocus(surface: RefObject<HTMLElement | null>): void {
  const before = useRef<(Element | null | undefined)[]>([]);
  // Runs after a menu that opened the surface has returned the focus, and before a control inside takes it.
  useInsertionEffect(() => {
    const opener = document.activeElement;
    // The opener may be gone when the surface closes, for example the row that a dialog deletes.
    before.current = [opener, opener?.parentElement?.closest("[tabindex]")];
  }, []);
  useLayoutEffect(() => {
    const element = surface.current;
    if (element) element.inert = false;
    if (!element?.contains(document.activeElement)) element?.focus({ preventScroll: true });
    const giveBackKeys = element && holdKeyboard(element);
    return () => {
      giveBackKeys?.();
      // A surface above this one may close at the same time, and mustn't return its focus to this one.
      if (element) element.inert = true;
      const back = before.current.find((one) => one?.isConnected && !one.matches(":disabled"));
      if (back instanceof HTMLElement) back.focus({ preventScroll: true });
    };
  }, [surface]);
}
