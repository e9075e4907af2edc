import type { KeyboardEvent } from "react";

/** Marks a control that Tab reaches inside the composer. The editor is the first of them. */
export const FOCUS_STOP = { "data-focus-stop": "" } as const;
/** Marks the place of what another room draws: Tab reaches each of its buttons. */
export const FOCUS_STOPS_WITHIN = { "data-focus-stops-within": "" } as const;

const STOPS = "[data-focus-stop], [data-focus-stops-within] button";

const stopsIn = (composer: Element): HTMLElement[] =>
  [...composer.querySelectorAll<HTMLElement>(STOPS)].filter((stop) => stop.offsetParent !== null);

/** Tab goes round inside the composer. */
export function moveThroughRing(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  const stops = stopsIn(event.currentTarget);
  const at = stops.findIndex((stop) => stop.contains(event.target as Node));
  if (at < 0) return;
  event.preventDefault();
  stops.at((at + (event.shiftKey ? -1 : 1)) % stops.length)?.focus();
}
