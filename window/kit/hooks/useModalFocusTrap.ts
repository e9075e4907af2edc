import type { KeyboardEvent, RefObject } from "react";

/** The elements that Tab may reach. A selector can't check everything, so see `isReachable` too. */
export const REACHABLE = [
  "a[href]",
  "summary",
  ...["button", "input", "select", "textarea"].map((name) => `${name}:not(:disabled)`),
  "[tabindex]",
  '[contenteditable="true"]',
]
  .map((selector) => `${selector}:not([tabindex="-1"])`)
  .join(",");

export const isReachable = (control: HTMLElement): boolean =>
  !control.closest("[hidden], [inert]") && control.checkVisibility?.({ visibilityProperty: true }) !== false;

/** The key handler of a dialog: Escape closes it without reaching anything else, and Tab stays inside. */
export function useModalFocusTrap(container: RefObject<HTMLElement | null>, onClose: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key === "Escape") {
      event.stopPropagation();
      onClose();
    }
    if (event.key !== "Tab" || !container.current) return;
    const controls = [...container.current.querySelectorAll<HTMLElement>(REACHABLE)].filter(isReachable);
    const first = controls[0];
    const last = controls[controls.length - 1];
    const focused = document.activeElement;
    const leaves = event.shiftKey ? focused === first || focused === container.current : focused === last;
    if (!first || !leaves) return;
    event.preventDefault();
    (event.shiftKey ? last : first).focus();
  };
}
