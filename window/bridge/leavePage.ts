/** The program itself closes or reloads the page, and keeps its unsaved text, so the browser needn't ask. */
let isMeant = false;
/** Whether the page is going, for all that the window can tell. */
let isLeaving = false;

/** What is sent over a socket now may never arrive. */
export const isPageLeaving = (): boolean => isLeaving;

/** Has to be called before other parts of the window listen for the page's end. */
export function watchPageLeave(): void {
  const leave = () => {
    isLeaving = true;
    // The user may choose to stay; nothing runs here before that.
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

/** How long the last messages need to get out of the page. */
const FLUSH_MS = 100;

/** A page that the user opened in an ordinary tab can't close itself and stays. Its last writes never wait. */
export function closePage(afterMs = FLUSH_MS): void {
  isMeant = true;
  // Some parts of the window hold their last write back until the page goes.
  window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  setTimeout(() => window.close(), afterMs);
}

export function askBeforeLeaving(hasUnsavedWork: () => boolean): void {
  window.addEventListener("beforeunload", (event) => {
    if (!isMeant && hasUnsavedWork()) event.preventDefault();
  });
}
