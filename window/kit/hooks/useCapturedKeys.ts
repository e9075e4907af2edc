import { useLayoutEffect, useRef } from "react";

/**
 * Gets every key before the page does, so that an open menu can keep keys from the elements below it. It listens as
 * soon as the menu is on screen, and not a moment later, since the user may press a key at once.
 */
export function useCapturedKeys(handler: (event: KeyboardEvent) => void) {
  const latest = useRef(handler);
  latest.current = handler;
  useLayoutEffect(() => {
    const handle = (event: KeyboardEvent) => latest.current(event);
    document.addEventListener("keydown", handle, true);
    return () => document.removeEventListener("keydown", handle, true);
  }, []);
}
