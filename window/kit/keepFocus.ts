import { isReachable, REACHABLE } from "./hooks/useModalFocusTrap";

/**
 * When the focus is checked, in ms after a key. The first check comes late enough for a view to focus an element
 * itself. The later ones are for controls that are only removed when the host has responded.
 */
const CHECKS_MS = [120, 400, 1000, 2500];

/** Keys that may remove the control that has the focus. */
const PRESSES = ["Enter", " ", "Escape", "Delete", "Backspace"];

/** A control that only has the focus as a replacement for a removed one. */
let stopgap: Element | undefined;
/** when the focus was moved there; 0 once the user has pressed another key */
let passedAt = 0;

/** A second key press within this time was meant for the removed control, and must not remove the next row. */
const SETTLING_MS = 400;

/** Whether nothing has the focus, or only the replacement for a removed control. */
export function isFocusLost(): boolean {
  const { activeElement: focused, body } = document;
  if (!focused || focused === body || focused === stopgap) return true;
  return focused.matches(":disabled") || focused.checkVisibility?.({ visibilityProperty: true }) === false;
}

/** An element around the control, and the one of its children that comes before the control. */
type Place = [area: Element, before: Element | null];

function placesOf(control: Element): Place[] {
  const places: Place[] = [];
  let child = control;
  while (child.parentElement && child.parentElement !== document.body) {
    places.push([child.parentElement, child.previousElementSibling]);
    child = child.parentElement;
  }
  return places;
}

const nameOf = (control: Element) => control.getAttribute("aria-label") ?? control.textContent;

/**
 * Finds the control that gets the focus after another was removed: the one that took its place, else the one
 * before. In a row with several controls it's the one with the same name, so that a user who removes row after
 * row presses nothing else.
 */
function findHeir(
  places: readonly Place[],
  pressed: Element,
  asked: Element | null,
): HTMLElement | undefined {
  for (const [area, before] of places) {
    if (!area.isConnected) continue;
    const controls = [...area.querySelectorAll<HTMLElement>(REACHABLE)].filter(
      // Controls of another question are left out, since the next key was meant for the removed control.
      (control) => isReachable(control) && [null, asked].includes(control.closest("[data-asks]")),
    );
    const isNext = (control: Element) =>
      !before?.isConnected ||
      (!before.contains(control) &&
        (before.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0);
    const heir = controls.find(isNext) ?? controls.at(-1);
    const row = [...area.children].find((child) => child.contains(heir ?? null));
    if (heir)
      return controls.find((other) => row?.contains(other) && nameOf(other) === nameOf(pressed)) ?? heir;
  }
}

/** If a key removes the control on which it was pressed, the focus moves to a control nearby instead of the page. */
export function keepFocus(): void {
  let timers: ReturnType<typeof setTimeout>[] = [];
  /** Where the last pressed controls were, newest first. After a dialog closes, the menu that opened it may be gone. */
  let lastPlaces: Place[][] = [];
  const forget = () => {
    for (const timer of timers) clearTimeout(timer);
    timers = [];
  };
  window.addEventListener(
    "pointerdown",
    () => {
      forget();
      lastPlaces = [];
    },
    true,
  );
  window.addEventListener(
    "keydown",
    (event) => {
      const { key } = event;
      const pressed = document.activeElement;
      const isLeftOver = passedAt > 0 && (event.repeat || Date.now() - passedAt < SETTLING_MS);
      if ((key === "Enter" || key === " ") && pressed === stopgap && isLeftOver) {
        event.preventDefault();
        event.stopImmediatePropagation();
        return;
      }
      passedAt = 0;
      forget();
      if (!PRESSES.includes(key) || !(pressed instanceof HTMLElement)) return;
      lastPlaces = [placesOf(pressed), ...lastPlaces].slice(0, 3);
      const places = lastPlaces.flat();
      // A text field that still exists was left with Escape, and lost the focus on purpose.
      const asked = pressed.closest("[data-asks]");
      const isField = pressed.matches("input, textarea, [contenteditable]");
      const check = () => {
        if (!isFocusLost()) return;
        const isBack = pressed.isConnected && isReachable(pressed) && !pressed.matches(":disabled");
        if (isBack ? isField : document.activeElement === stopgap) return;
        const heir = isBack ? pressed : findHeir(places, pressed, asked);
        stopgap = isBack ? undefined : heir;
        passedAt = Date.now();
        heir?.focus({ preventScroll: true });
      };
      if (places.length) timers = CHECKS_MS.map((delay) => setTimeout(check, delay));
    },
    true,
  );
}
