import { useEffect, useRef } from "react";

type DetailOf<Type> = Type extends CustomEvent<infer Detail> ? Detail : undefined;

/** Listens to a window event while the component is mounted. The program's own events are in `bridge/raise.ts`. */
export function useWindowEvent<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (detail: DetailOf<WindowEventMap[Name]>, event: WindowEventMap[Name]) => void,
): void {
  const current = useRef(listener);
  current.current = listener;
  useEffect(() => {
    const call = (event: WindowEventMap[Name]) =>
      current.current(("detail" in event ? event.detail : undefined) as never, event);
    window.addEventListener(name, call);
    return () => window.removeEventListener(name, call);
  }, [name]);
}
