import "./restCaret.css";

const REST_AFTER_MS = 10_000;
const MARK = "data-caret-rests";
/** They draw their cursor themselves; the terminal's costs sixty frames a second. */
const OWN_CURSOR = ".xterm, .monaco-editor";

/** Each blink has the window drawn anew, so a caret that is left alone stands still until the user is back. */
export function restCaret(): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let resting: Element | undefined;
  const rest = () => {
    const field = document.activeElement;
    resting = field?.closest(OWN_CURSOR) ?? (field?.matches(":read-write") ? field : undefined);
    resting?.setAttribute(MARK, "");
  };
  const wake = () => {
    resting?.removeAttribute(MARK);
    resting = undefined;
    clearTimeout(timer);
    timer = setTimeout(rest, REST_AFTER_MS);
  };
  for (const type of ["keydown", "pointerdown", "focusin"]) window.addEventListener(type, wake, true);
}
