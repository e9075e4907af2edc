import { viewOf } from "./viewOf";

/** A key that comes sooner was meant for reading on, or for what had the focus before. */
const SETTLING_MS = 400;

let changedAt = 0;

/** Something new has come before the user's eyes: the next press isn't meant for it yet. */
export const settle = (): void => {
  changedAt = Date.now();
};

/** questions that are taller than their place, of which the beginning was on screen */
const begun = new WeakSet<Element>();

const isScrolled = (area: Element): boolean =>
  area.scrollHeight > area.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(area).overflowY);

/** Where something stands in a question that hasn't come on screen yet. */
export const findUnread = (asked: Element): HTMLElement | undefined =>
  [...asked.querySelectorAll<HTMLElement>("*")].find(
    (area) => area.scrollTop + area.clientHeight < area.scrollHeight - 2 && isScrolled(area),
  );

/** Whether the press is for a scrolled area within the question: somebody who is in there is reading it. */
function isReading(target: Element, asked: Element): boolean {
  for (let area: Element | null = target; area && area !== asked; area = area.parentElement)
    if (isScrolled(area)) return true;
  return false;
}

function scrollerOf(element: Element): Element | undefined {
  for (let area = element.parentElement; area; area = area.parentElement) if (isScrolled(area)) return area;
}

/** Goes on by one page in what has to be scrolled. Answers false if there's nothing left. */
function scrollOn(asked: HTMLElement): boolean {
  const unread = findUnread(asked);
  // A line that was cut off stands whole on the next page.
  if (unread) unread.scrollTop += Math.max(unread.clientHeight - 24, 24);
  return unread !== undefined;
}

/** Has a click scroll on while there's more to read. Questions that come while the user works need that too. */
export function readsOnAt(button: Element): boolean {
  const asked = button.closest<HTMLElement>("[data-asks]");
  return asked !== null && scrollOn(asked);
}

/** Has a key scroll on. It can come while the question itself is out of view, so that is brought there first. */
function showRest(asked: HTMLElement): boolean {
  const { start, end, isTooTall } = viewOf(asked);
  if (!(end && (start || (isTooTall && begun.has(asked))))) {
    if (isTooTall && start) begun.add(asked);
    const edge = begun.has(asked) ? "bottom" : "top";
    const list = isTooTall ? scrollerOf(asked) : undefined;
    if (list) {
      // The browser's own way to an edge would scroll the window too.
      const distance = asked.getBoundingClientRect()[edge] - list.getBoundingClientRect()[edge];
      list.scrollTop += Math.min(distance, list.clientHeight);
    } else asked.scrollIntoView({ block: "nearest" });
    return true;
  }
  return scrollOn(asked);
}

/** Whoever pressed a key this recently is in mid-sentence. */
const RESTING_MS = 600;
let lastKey = 0;
/** Where an input method writes: choosing among its candidates takes longer than a pause. */
let composedIn: Element | null = null;
if (typeof document !== "undefined") {
  for (const type of ["compositionstart", "compositionend"])
    document.addEventListener(
      type,
      ({ target }) => {
        composedIn = type === "compositionstart" ? (target as Element) : null;
      },
      true,
    );
}

/** A field that goes in the middle of a composition never tells of its end. */
const isComposing = (): boolean => composedIn?.isConnected === true;

export const isTyping = (): boolean => isComposing() || Date.now() - lastKey < RESTING_MS;

/** all who wait share it, so that they go on in the order in which they came */
let pause: Promise<void> | undefined;

/** What moves the focus or changes a text without being asked by hand waits for this. */
export async function whenRested(): Promise<void> {
  while (pause || isTyping()) {
    pause ??= new Promise((resolve) => {
      setTimeout(() => {
        pause = undefined;
        resolve();
      }, 50);
    });
    await pause;
  }
}

/** where words have come that the user didn't write */
let added: { places: readonly (Element | undefined)[]; at: number } | undefined;

/** Enter and Space press nothing in these places before the user pauses, who would else send the new words unread. */
export function holdUnread(places: readonly (Element | undefined)[]): void {
  added = { places, at: Date.now() };
}

function isUnread({ key, repeat, shiftKey, target }: KeyboardEvent): boolean {
  if (!added) return false;
  if (Date.now() - Math.max(lastKey, added.at) >= RESTING_MS && !repeat) {
    added = undefined;
    return false;
  }
  if (!(target instanceof Element && added.places.some((place) => place?.contains(target)))) return false;
  return (key === "Enter" && !shiftKey) || (key === " " && target.closest("button") !== null);
}

/** Notes that somebody types, and answers whether the key must do nothing else. */
export function isHeldBack(event: KeyboardEvent): boolean {
  const sendsUnread = isUnread(event);
  lastKey = Date.now();
  if (!event.isComposing) composedIn = null;
  return sendsUnread || showsRestInstead(event);
}

/**
 * A key that would answer a question before all of it was on screen shows the rest instead. This holds for every
 * frame with `data-asks`. A button in it that allows nothing has `data-allows="nothing"`.
 */
function showsRestInstead(event: KeyboardEvent): boolean {
  const { key, target } = event;
  if ((key !== "Enter" && key !== " ") || !(target instanceof HTMLElement)) return false;
  const asked = target.closest<HTMLElement>("[data-asks]");
  if (!asked || target.closest("input, [data-allows=nothing]") || isReading(target, asked)) return false;
  if (event.repeat || Date.now() - changedAt < SETTLING_MS) return true;
  if (!showRest(asked)) return false;
  settle();
  return true;
}
