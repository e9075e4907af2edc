import { isKeyForText } from "../../keyboard";

const MOVED_JUST_NOW_MS = 300;
const THEFTS = 3;
const THEFTS_WITHIN_MS = 2000;

/**
 * A permission that is denied to the frames, so that pages can't focus themselves. Only browsers that Vantre has
 * started support it.
 */
export const NO_FOCUS_UNASKED = "focus-without-user-activation";

const knowsRule = () =>
  (document as { featurePolicy?: { features(): string[] } }).featurePolicy
    ?.features()
    .includes(NO_FOCUS_UNASKED) ?? false;

/** For some seconds after a click or key press, every frame may take the focus. Delegating any permission ends that. */
function endActivation(): void {
  if (!navigator.userActivation?.isActive) return;
  const options: WindowPostMessageOptions & { delegate: string } = {
    targetOrigin: location.origin,
    delegate: "payment",
  };
  window.postMessage(null, options);
}

/**
 * Keeps apps from taking the focus. Browsers let an app focus itself for some seconds after it was used, so that time
 * is ended when the user leaves the app. If the browser doesn't support `NO_FOCUS_UNASKED`, the focus is moved back,
 * and an app that keeps taking it is reported through `onThief`.
 */
export function guardKeyboard(frames: HTMLElement, onThief: () => void): () => void {
  const listening = new AbortController();
  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    run: (event: WindowEventMap[Type]) => void,
  ) => window.addEventListener(type, run, { capture: true, signal: listening.signal });
  const isInApp = () => frames.contains(document.activeElement);
  let isLeaving = false;
  let movedAt = 0;

  // Done while the pointer moves, and not at the next click: what that click starts, such as copying, may need the
  // browser's permission itself.
  listen("pointermove", () => {
    if (!isInApp()) return;
    movedAt = performance.now();
    endActivation();
  });
  listen("blur", ({ target }) => {
    if (target === window) isLeaving = true;
  });
  listen("focus", ({ target }) => {
    if (target !== window || !isLeaving) return;
    isLeaving = false;
    if (performance.now() - movedAt > MOVED_JUST_NOW_MS) endActivation();
  });
  if (!knowsRule()) fetchBack();

  function fetchBack(): void {
    let owner = document.activeElement;
    let thefts: number[] = [];
    // After a click elsewhere, an app that takes the focus looks like one that was clicked. But after a click in a text
    // field, the user must move the pointer to click the app. If it gets the focus before that, it has taken it.
    let hasClickedText = false;
    listen("pointerdown", (event) => {
      hasClickedText = event.pointerType === "mouse" && isKeyForText(event);
    });
    listen("pointerover", ({ target }) => {
      if (frames.contains(target as Node)) hasClickedText = false;
    });
    listen("focus", ({ target }) => target === window && endActivation());
    // Once the user types in a field, the browser mustn't count the last click any more. An app that then gets the
    // focus without a new click has taken it.
    listen("focusin", (event) => {
      if (!isInApp()) owner = event.target as Element;
      if (isKeyForText(event)) endActivation();
    });
    listen("keydown", (event) => {
      if (event.key === "Tab") hasClickedText = false;
      const isLetter = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
      if (isLetter && isKeyForText(event)) endActivation();
    });
    listen("blur", ({ target }) => {
      const isTheft = hasClickedText || !navigator.userActivation?.isActive;
      if (target === window && isInApp() && isTheft) takeBack();
    });
    // When the user clicks outside the app, it can take the focus before that click is handled.
    listen("click", (event) => {
      const clicked = (event.target as Element).closest(
        "[tabindex], [contenteditable], input, textarea, button, a",
      );
      if (isKeyForText(event)) endActivation();
      setTimeout(() => {
        if (!isInApp()) return;
        owner = clicked ?? owner;
        takeBack();
      });
    });

    function takeBack(): void {
      endActivation();
      const now = performance.now();
      thefts = [...thefts.filter((at) => now - at < THEFTS_WITHIN_MS), now];
      if (thefts.length >= THEFTS) onThief();
      // Delayed, because the browser hasn't finished moving the focus into the frame.
      setTimeout(() => {
        if (owner instanceof HTMLElement && owner.isConnected) owner.focus();
        else if (isInApp()) (document.activeElement as HTMLElement).blur();
      });
    }
  }

  return () => listening.abort();
}
