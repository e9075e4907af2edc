import "./restCaret.css";

const REST_AFTER_MS = 10_000;
const MARK = "data-caret-rests";
/**
 * The terminal and the code editor draw cursors of their own. In the terminal, a blinking cursor redraws the
 * window 60 times a second.
 */
const OWN_CURSOR = ".xterm, .monaco-editor";

/** Stops the caret from blinking while the user pauses, because each blink redraws the window. */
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
