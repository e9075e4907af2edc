import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { UnseenQuestion } from "./UnseenQuestion";
import { viewOf } from "./viewOf";

/** Who did something this recently is still at it: writing, scrolling, or on the way to another place. */
const QUIET_MS = 600;
/** A key that was meant for what had the focus before must not answer. */
const SETTLING_MS = 400;

const ACTIVITY = ["keydown", "pointerdown", "wheel", "touchmove"];

/**
 * Lets one key answer what the agent asks: the answer that `selector` finds takes the focus, as long as the whole
 * question is in view and the user does nothing else. Who begins to write is back in the composer with the first
 * letter. A question that can't be seen takes no key, and is announced where the user is. One that is taller than the
 * chat takes a key at its end, once its beginning has been seen too.
 */
export function useAnswerFocus(frame: RefObject<HTMLElement | null>, selector: string, label: string) {
  const composer = useRef<HTMLElement>(null);
  const since = useRef(0);
  const hasSeenStart = useRef(false);

  const focusAnswer = () => {
    since.current = Date.now();
    frame.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  };
  const latest = useRef(focusAnswer);
  latest.current = focusAnswer;

  useEffect(() => {
    const asked = frame.current;
    if (!asked) return;
    const waiting = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    const claim = () => {
      waiting.abort();
      const { activeElement } = document;
      if (isEmptyComposer(activeElement, asked)) composer.current = activeElement;
      else if (activeElement !== document.body) return;
      const { start, end } = viewOf(asked);
      if (start && end) latest.current();
    };
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(claim, QUIET_MS);
    };
    for (const type of ACTIVITY)
      window.addEventListener(type, wait, { capture: true, passive: true, signal: waiting.signal });
    wait();
    return () => {
      clearTimeout(timer);
      waiting.abort();
    };
  }, [frame]);

  const giveBack = () => {
    if (!frame.current?.contains(document.activeElement)) return;
    if (composer.current) composer.current.focus({ preventScroll: true });
    else (document.activeElement as HTMLElement).blur();
  };
  const leave = useRef(giveBack);
  leave.current = giveBack;
  useLayoutEffect(() => () => leave.current(), []);

  /** Answers whether all of the question has been seen; if not, shows what is left. */
  const showRest = () => {
    const { start, end, isTooTall } = viewOf(frame.current);
    if (end && (start || (isTooTall && hasSeenStart.current))) return true;
    hasSeenStart.current ||= isTooTall && start;
    const edge = hasSeenStart.current ? "bottom" : "top";
    const asked = frame.current;
    const list = isTooTall ? asked?.closest("[data-component=ChatMessages]") : undefined;
    if (asked && list) {
      // Page by page. The browser's own way to an edge would scroll the window too.
      const distance = asked.getBoundingClientRect()[edge] - list.getBoundingClientRect()[edge];
      list.scrollTop += Math.min(distance, list.clientHeight);
    } else asked?.scrollIntoView({ block: "nearest" });
    since.current = Date.now();
    return false;
  };

  const guardKeys = (event: KeyboardEvent) => {
    if (event.target instanceof HTMLInputElement) return;
    const isPress = event.key === "Enter" || event.key === " ";
    const isTooSoon = event.repeat || Date.now() - since.current < SETTLING_MS;
    if (isPress && (isTooSoon || !showRest())) {
      event.preventDefault();
      event.stopPropagation();
    } else if (!isPress && isLetter(event)) {
      composer.current?.focus({ preventScroll: true });
    }
  };
  const announcement = (
    <UnseenQuestion
      frame={frame}
      label={label}
      onLost={giveBack}
      onShow={() => {
        frame.current?.scrollIntoView({ block: "nearest" });
        focusAnswer();
      }}
    />
  );
  return { guardKeys, announcement };
}

const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

const isEmptyComposer = (element: Element | null, asked: HTMLElement): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.isContentEditable &&
  !element.textContent &&
  Boolean(asked.closest("form")?.contains(element));
