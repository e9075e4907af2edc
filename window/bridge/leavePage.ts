/** The page goes by the program's own doing; unsaved text is kept in the browser's storage meanwhile. */
let isMeant = false;

export function reloadPage(): void {
  isMeant = true;
  location.reload();
}

/** A page that the user opened in an ordinary tab can't close itself and stays. */
export function closePage(): void {
  isMeant = true;
  // Some parts of the window hold their last write back until the page goes.
  window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  window.close();
}

export function askBeforeLeaving(hasUnsavedWork: () => boolean): void {
  window.addEventListener("beforeunload", (event) => {
    if (!isMeant && hasUnsavedWork()) event.preventDefault();
  });
}
