import { isText } from "../keyboard";
import { isFocusLost } from "./keepFocus";

let isKeyboardInUse = false;
/** The field that the user wrote in or opened for that, when that is the last thing they did. */
let writtenIn: EventTarget | null = null;

if (typeof document !== "undefined") {
  // The window hears keys first. Shortcuts don't get any further.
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
  // A rich text editor makes its changes itself, without an input event.
  writtenIn = key?.length === 1 && !ctrlKey && !metaKey && !altKey ? target : null;
}

/** Focuses a field that was opened to be written in. From then on the user counts as writing. */
export function beginWriting(field: HTMLInputElement | null): void {
  field?.focus();
  writtenIn = field;
}

/** Whether the user is writing. A view that loads slowly leaves the focus alone then, or would get half a word. */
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
 * The `ref` of a view's first control. It takes the focus if the user moves by keyboard, and the control that had
 * the focus went with the view before.
 */
export function takeLostFocus(control: HTMLElement | null | undefined): void {
  if (!control || !isKeyboardInUse) return;
  // Waits a frame, in which the view may focus a field of its own.
  requestAnimationFrame(() => {
    if (isFocusLost()) control.focus({ preventScroll: true });
  });
}

/**
 * Keeps the focus when the use of a control in `area` removes or disables it, at once or later. Until the user's
 * next key or press, a lost focus goes to what `findHeir` answers.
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
