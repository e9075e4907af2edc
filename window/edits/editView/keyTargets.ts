const liesIn = (target: EventTarget | null, selector: string): boolean =>
  target instanceof Element && target.closest(selector) !== null;

/** Whether a key was pressed in a dialog or menu, under which the user doesn't see what it would do. */
export const isOverlayTarget = (target: EventTarget | null): boolean =>
  liesIn(target, "[role=dialog], [role=alertdialog], [role=menu]");

/** Whether a key goes into a text that somebody writes, or to something that lies over the edits. */
export const isOtherTarget = (target: EventTarget | null): boolean =>
  isOverlayTarget(target) ||
  liesIn(target, "input, textarea, select, [contenteditable]:not([contenteditable='false'])");
