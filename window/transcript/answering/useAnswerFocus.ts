import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from "react";

/** A key that was meant for what had the focus before must not answer. */
const SETTLING_MS = 400;

/**
 * Lets one key answer what the agent asks: the answer that `selector` finds takes the focus, unless the user
 * writes or works elsewhere. Who begins to write is back in the composer with the first letter.
 */
export function useAnswerFocus(frame: RefObject<HTMLElement | null>, selector: string) {
  const composer = useRef<HTMLElement>(null);
  const since = useRef(0);

  useLayoutEffect(() => {
    const asked = frame.current;
    if (!asked) return;
    const { activeElement } = document;
    if (isEmptyComposer(activeElement, asked)) composer.current = activeElement;
    if (composer.current || activeElement === document.body) {
      since.current = Date.now();
      asked.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
    }
    return () => {
      if (asked.contains(document.activeElement)) composer.current?.focus({ preventScroll: true });
    };
  }, [frame, selector]);

  return (event: KeyboardEvent) => {
    if (event.target instanceof HTMLInputElement) return;
    const isPress = event.key === "Enter" || event.key === " ";
    if (isPress && (event.repeat || Date.now() - since.current < SETTLING_MS)) {
      event.preventDefault();
      event.stopPropagation();
    } else if (!isPress && isLetter(event)) {
      composer.current?.focus({ preventScroll: true });
    }
  };
}

const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  key.length === 1 && !ctrlKey && !metaKey && !altKey;

const isEmptyComposer = (element: Element | null, asked: HTMLElement): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.isContentEditable &&
  !element.textContent &&
  Boolean(asked.closest("form")?.contains(element));
