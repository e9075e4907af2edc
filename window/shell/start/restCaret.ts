const REST_AFTER_MS = 10_000;
const PROPERTY = "caret-animation";

/** Each blink has the window drawn anew, so a caret that is left alone stands still until the user is back. */
export function restCaret(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let resting: HTMLElement | undefined;
  const rest = () => {
    const field = document.activeElement;
    if (!(field instanceof HTMLElement) || !field.matches(":read-write")) return;
    // On the field alone: it's inherited, and the whole page would be styled again.
    field.style.setProperty(PROPERTY, "manual");
    resting = field;
  };
  const wake = () => {
    resting?.style.removeProperty(PROPERTY);
    resting = undefined;
    clearTimeout(timer);
    timer = setTimeout(rest, REST_AFTER_MS);
  };
  for (const type of ["keydown", "pointerdown", "focusin"]) window.addEventListener(type, wake, true);
}
