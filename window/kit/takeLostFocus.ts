import { isText } from "../keyboard";
import { isFocusLost } from "./keepFocus";

let isKeyboardInUse = false;
/** The field in which the user is writing, as long as they haven't done anything else since. */
let writtenIn: EventTarget | null = null;

if (typeof document !== "undefined") {
  // Registered on `window` in the capture phase, since shortcuts stop the event there.
  window.addEventListener("keydown", noteKey, true);
  document.addEventListener(
    "input",
    ({ target }) => {
      writtenIn = target;
    },
    true,
  );
  document.addEventListener(
    "pointerdown",
    () => {
      isKeyboardInUse = false;
      writtenIn = null;
    },
    true,
  );
}

function noteKey({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent): void {
  isKeyboardInUse = true;
  if (key === "Shift") return;
  // A rich text editor changes its text without an input event.
  writtenIn = key?.length === 1 && !ctrlKey && !metaKey && !altKey ? target : null;
}

/** Focuses a field that was opened for writing. From then on, the user counts as writing. */
export function beginWriting(field: HTMLInputElement | null): void {
  field?.focus();
  writtenIn = field;
}

/** Whether the user is writing. A view that loads slowly must not take the focus then. */
export function isUserWriting(): boolean {
  const focused = document.activeElement;
  return (
    focused !== null &&
    focused === writtenIn &&
    isText(focused) &&
    !focused.matches("select, [type=checkbox], [type=radio]")
  );
}

/**
 * The `ref` for a view's first control. The control takes the focus if the user works with the keyboard, and
 * the focused control of the previous view is gone.
 */
export function takeLostFocus(control: HTMLElement | null | undefined): void {
  if (!control || !isKeyboardInUse) return;
  // Waits a frame, since the view may focus another element itself.
  requestAnimationFrame(() => {
    if (isFocusLost()) control.focus({ preventScroll: true });
  });
}

/**
 * Keeps the focus when using a control in `area` removes or disables it. Until the next key or click, a lost
 * focus moves to the element that `findHeir` returns.
 */
export function passFocusOn(area: HTMLElement | null, findHeir: () => HTMLElement | null | undefined): void {
  if (!isKeyboardInUse || !area?.contains(document.activeElement)) return;
  const changes = new MutationObserver(() => {
    const focused = document.activeElement;
    if (focused === document.body || focused?.matches(":disabled")) findHeir()?.focus();
  });
  changes.observe(area, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  const watch = new AbortController();
  const end = () => {
    changes.disconnect();
    watch.abort();
  };
  for (const type of ["keydown", "pointerdown"])
    document.addEventListener(type, end, { capture: true, signal: watch.signal });
}
