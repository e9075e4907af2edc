import { useEffect, useRef } from "react";

/** Gets every key before the page does, so that an open menu can keep keys from the elements below it. */
export function useCapturedKeys(handler: (event: KeyboardEvent) => void) {
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => {
    const handle = (event: KeyboardEvent) => latest.current(event);
    document.addEventListener("keydown", handle, true);
    return () => document.removeEventListener("keydown", handle, true);
  }, []);
}
