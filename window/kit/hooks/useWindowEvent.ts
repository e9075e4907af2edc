import { useEffect, useRef } from "react";

/** Hears one of the window's own events for as long as the view is shown. */
export function useWindowEvent<Detail>(name: string, listener: (detail: Detail, event: Event) => void): void {
  const current = useRef(listener);
  current.current = listener;
  useEffect(() => {
    const call = (event: Event) => current.current((event as CustomEvent<Detail>).detail, event);
    window.addEventListener(name, call);
    return () => window.removeEventListener(name, call);
  }, [name]);
}
