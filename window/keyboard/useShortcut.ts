import { type RefObject, useEffect, useRef } from "react";
import { takeShortcut } from "./gate";
import type { ShortcutId } from "./shortcuts";

/**
 * Runs `run` for a shortcut while the component is mounted. `run` returns false for a key that it doesn't handle;
 * without `run`, the component doesn't listen. With `surface`, such as a dialog, it works only while that is in front.
 */
export function useShortcut(
  id: ShortcutId,
  run: ((event: KeyboardEvent) => unknown) | false | null | undefined,
  surface?: RefObject<HTMLElement | null>,
): void {
  const latest = useRef(run);
  latest.current = run;
  const isListening = Boolean(run);
  useEffect(() => {
    if (!isListening) return;
    const take = (event: KeyboardEvent) => (latest.current ? latest.current(event) : false);
    return takeShortcut(id, take, surface && (() => surface.current));
  }, [id, isListening, surface]);
}
