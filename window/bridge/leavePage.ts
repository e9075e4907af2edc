/**
 * Whether the program itself closes or reloads the page. It keeps unsaved text, so the browser needn't ask.
 */
let isMeant = false;
let isLeaving = false;

/** Whether the page seems to be closing. Messages that it sends over its socket may then be lost. */
export const isPageLeaving = (): boolean => isLeaving;

/** Must be called before other code listens for the end of the page. */
export function watchPageLeave(): void {
  const leave = () => {
    isLeaving = true;
    // The user may choose to stay on the page. Timers only run after that decision.
    setTimeout(() => {
      isLeaving = false;
    });
  };
  for (const event of ["beforeunload", "pagehide"]) window.addEventListener(event, leave, { capture: true });
}

export function reloadPage(): void {
  isMeant = true;
  location.reload();
}

/** How long the page needs to send its last messages. */
const FLUSH_MS = 100;

/** Closes the page after its last writes. A page in an ordinary tab can't close itself, and stays open. */
export function closePage(afterMs = FLUSH_MS): void {
  isMeant = true;
  // Some parts of the window delay their last write until this event.
  window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  setTimeout(() => window.close(), afterMs);
}

export function askBeforeLeaving(hasUnsavedWork: () => boolean): void {
  window.addEventListener("beforeunload", (event) => {
    if (!isMeant && hasUnsavedWork()) event.preventDefault();
  });
}
