import { isReachable, REACHABLE } from "./hooks/useModalFocusTrap";

/**
 * How long after a key the focus is checked, in ms. By the first check, a view that focuses something itself has
 * done so; what the host must do first takes longer.
 */
const CHECKS_MS = [120, 400, 1000, 2500];

/** Keys that may take away the control that they were pressed on. */
const PRESSES = ["Enter", " ", "Escape", "Delete", "Backspace"];

/** The control that has the focus until something better takes it. */
let stopgap: Element | undefined;
/** when the focus was passed on; 0 once the user has pressed another key there */
let passedAt = 0;

/** A second press within this time was meant for the control that went, and must not remove the next row. */
const SETTLING_MS = 400;

/** Whether nothing has the focus, or only what stands in for a control that went. */
export function isFocusLost(): boolean {
  const { activeElement: focused, body } = document;
  if (!focused || focused === body || focused === stopgap) return true;
  return focused.matches(":disabled") || focused.checkVisibility?.({ visibilityProperty: true }) === false;
}

/** An area that a control stood in, and what came before it there. */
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
 * Finds the control that takes the focus: what stands in the place of the one that went, else what stood before
 * it. In a row of several it's the one of the same name, so that removing row after row sets off nothing else.
 */
function findHeir(places: readonly Place[], pressed: Element): HTMLElement | undefined {
  const asked = pressed.closest("[data-asks]");
  for (const [area, before] of places) {
    if (!area.isConnected) continue;
    const controls = [...area.querySelectorAll<HTMLElement>(REACHABLE)].filter(
      // Another question is left out, since the next key was meant for what stood there before.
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

/** When a key removes the control that it's pressed on, the focus goes beside it, not to the window's top. */
export function keepFocus(): void {
  let timers: ReturnType<typeof setTimeout>[] = [];
  /** The newest first. Several are kept, since the menu that led to a dialog may be gone when that closes. */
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
      // A field that is still there was left by Escape, and has let go of the focus itself.
      const isField = pressed.matches("input, textarea, [contenteditable]");
      const check = () => {
        if (!isFocusLost()) return;
        const isBack = pressed.isConnected && isReachable(pressed) && !pressed.matches(":disabled");
        if (isBack ? isField : document.activeElement === stopgap) return;
        const heir = isBack ? pressed : findHeir(places, pressed);
        stopgap = isBack ? undefined : heir;
        passedAt = Date.now();
        heir?.focus({ preventScroll: true });
      };
      if (places.length) timers = CHECKS_MS.map((delay) => setTimeout(check, delay));
    },
    true,
  );
}
