import { isKeyForText } from "../../keyboard";

const MOVED_JUST_NOW_MS = 300;
const THEFTS = 3;
const THEFTS_WITHIN_MS = 2000;

/** For the frames: in a browser that Vantre started, no page in them can focus itself. */
export const NO_FOCUS_UNASKED = "focus-without-user-activation";

const knowsRule = () =>
  (document as { featurePolicy?: { features(): string[] } }).featurePolicy
    ?.features()
    .includes(NO_FOCUS_UNASKED) ?? false;

/** After a click or a key, every frame may take the focus for some seconds. Handing over any such right ends that. */
function endActivation(): void {
  if (!navigator.userActivation?.isActive) return;
  const options: WindowPostMessageOptions & { delegate: string } = {
    targetOrigin: location.origin,
    delegate: "payment",
  };
  window.postMessage(null, options);
}

/**
 * Keeps the keyboard where the user put it. An app may still focus itself for seconds after it was used, so that
 * ends when the user leaves it. Where the browser doesn't know the rule above, the keyboard is fetched back from an
 * app that took it, and one that goes on is reported as a thief.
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

  // This comes before the click that leaves the app, since that click's own work may need what a click allows.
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
    // After a click anywhere, an app that takes the focus looks like one that was clicked. But nobody who has just
    // clicked into a text gets into an app without moving the pointer there.
    let hasClickedText = false;
    listen("pointerdown", (event) => {
      hasClickedText = event.pointerType === "mouse" && isKeyForText(event);
    });
    listen("pointerover", ({ target }) => {
      if (frames.contains(target as Node)) hasClickedText = false;
    });
    listen("focus", ({ target }) => target === window && endActivation());
    // Whoever writes needs none of those rights, and without them a click in the app can be told from a theft.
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
    // An app can be faster than the click that leaves it.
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
      // The browser is still on its way into the frame.
      setTimeout(() => {
        if (owner instanceof HTMLElement && owner.isConnected) owner.focus();
        else if (isInApp()) (document.activeElement as HTMLElement).blur();
      });
    }
  }

  return () => listening.abort();
}
