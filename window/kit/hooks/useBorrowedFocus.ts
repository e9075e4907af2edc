import { type RefObject, useInsertionEffect, useLayoutEffect, useRef } from "react";
import { holdKeyboard } from "../../keyboard";

/**
 * Moves the focus into a surface that opens, and back to where it was when the surface goes. Meanwhile no
 * shortcut acts behind it.
 */
export function useBorrowedFocus(surface: RefObject<HTMLElement | null>): void {
  const before = useRef<(Element | null | undefined)[]>([]);
  // Runs after a menu that opened the surface has given the focus back, and before a control inside takes it.
  useInsertionEffect(() => {
    const opener = document.activeElement;
    // The opener may be gone when the surface closes, like the row that a dialog deletes.
    before.current = [opener, opener?.parentElement?.closest("[tabindex]")];
  }, []);
  useLayoutEffect(() => {
    const element = surface.current;
    if (element) element.inert = false;
    if (!element?.contains(document.activeElement)) element?.focus({ preventScroll: true });
    const giveBackKeys = element && holdKeyboard(element);
    return () => {
      giveBackKeys?.();
      // If a surface over this one closes at the same time, it must not give its focus back to here.
      if (element) element.inert = true;
      const back = before.current.find((one) => one?.isConnected && !one.matches(":disabled"));
      if (back instanceof HTMLElement) back.focus({ preventScroll: true });
    };
  }, [surface]);
}
