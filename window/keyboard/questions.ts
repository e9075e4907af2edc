import { viewOf } from "./viewOf";

/** Keys pressed within this time after a change were meant for what was there before. */
const SETTLING_MS = 400;

let changedAt = 0;

/** Call this when something new appears, so that the next key press doesn't answer it by accident. */
export const settle = (): void => {
  changedAt = Date.now();
};

/** questions that are too tall for the screen, and whose beginning has been shown */
const begun = new WeakSet<Element>();

const isScrolled = (area: Element): boolean =>
  area.scrollHeight > area.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(area).overflowY);

/** The first scrollable part of a question that hasn't been scrolled to its end. */
export const findUnread = (asked: Element): HTMLElement | undefined =>
  [...asked.querySelectorAll<HTMLElement>("*")].find(
    (area) => area.scrollTop + area.clientHeight < area.scrollHeight - 2 && isScrolled(area),
  );

/** Whether the event comes from a scrolled area inside the question, where the user is reading. */
function isReading(target: Element, asked: Element): boolean {
  for (let area: Element | null = target; area && area !== asked; area = area.parentElement)
    if (isScrolled(area)) return true;
  return false;
}

function scrollerOf(element: Element): Element | undefined {
  for (let area = element.parentElement; area; area = area.parentElement) if (isScrolled(area)) return area;
}

/** Scrolls the unread part by one page. Returns false if everything has been shown. */
function scrollOn(asked: HTMLElement): boolean {
  const unread = findUnread(asked);
  // Scrolls by slightly less than a page, so that a cut-off line is shown whole.
  if (unread) unread.scrollTop += Math.max(unread.clientHeight - 24, 24);
  return unread !== undefined;
}

/** Scrolls on instead of answering if the question has unread text. Returns whether it scrolled. */
export function readsOnAt(button: Element): boolean {
  const asked = button.closest<HTMLElement>("[data-asks]");
  return asked !== null && scrollOn(asked);
}

function scrollToEdge(asked: HTMLElement, edge: "top" | "bottom"): void {
  const list = scrollerOf(asked);
  if (!list) return asked.scrollIntoView({ block: "nearest" });
  // `scrollIntoView` would also scroll the window.
  const distance = asked.getBoundingClientRect()[edge] - list.getBoundingClientRect()[edge];
  list.scrollTop += Math.min(distance, list.clientHeight);
}

/** Shows a question's beginning. From then on, it counts as read once its end has been shown too. */
export function showStart(asked: HTMLElement): void {
  if (!viewOf(asked).start) scrollToEdge(asked, "top");
  begun.add(asked);
}

/** Scrolls to the part of a question that hasn't been shown, or to the question itself if it's out of view. */
function showRest(asked: HTMLElement): boolean {
  const { start, end, isTooTall } = viewOf(asked);
  if (start) begun.add(asked);
  if (end && (start || (isTooTall && begun.has(asked)))) return scrollOn(asked);
  if (!isTooTall) asked.scrollIntoView({ block: "nearest" });
  else if (begun.has(asked)) scrollToEdge(asked, "bottom");
  else showStart(asked);
  return true;
}

/** A user who has pressed a key within this time is still typing. */
const RESTING_MS = 600;
let lastKey = 0;
/** The field in which an input method is active. Choosing one of its suggestions can take longer than a pause. */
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

/** A field that is removed during a composition sends no end event. */
const isComposing = (): boolean => composedIn?.isConnected === true;

export const isTyping = (): boolean => isComposing() || Date.now() - lastKey < RESTING_MS;

/** Whether the caret is in a message that the user has begun to write. */
export function isInMessage(): boolean {
  const field = document.activeElement;
  return field instanceof HTMLElement && field.isContentEditable && Boolean(field.textContent);
}

/** shared by all callers, so that they continue in the order in which they came */
let pause: Promise<void> | undefined;

/** Resolves when the user pauses typing. Call this before moving the focus or changing a text without a user action. */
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

/** elements in which text was added that the user didn't write */
let added: { places: readonly (Element | undefined)[]; at: number } | undefined;

/** Ignores Enter and Space in these elements until the user pauses, so that added text isn't sent unread. */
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

/** Notes that the user is typing, and returns whether the key must be ignored. */
export function isHeldBack(event: KeyboardEvent): boolean {
  const sendsUnread = isUnread(event);
  lastKey = Date.now();
  if (!event.isComposing) composedIn = null;
  return sendsUnread || showsRestInstead(event);
}

/**
 * If a key would answer a question that hasn't been fully shown, scrolls on instead. Applies to elements with
 * `data-asks`, except for buttons with `data-allows="nothing"`.
 */
function showsRestInstead(event: KeyboardEvent): boolean {
  const { key, target } = event;
  if ((key !== "Enter" && key !== " ") || !(target instanceof HTMLElement)) return false;
  const asked = target.closest<HTMLElement>("[data-asks]");
  if (!asked || target.closest("input, textarea, [data-allows=nothing]") || isReading(target, asked))
    return false;
  if (event.repeat || Date.now() - changedAt < SETTLING_MS) return true;
  if (!showRest(asked)) return false;
  settle();
  return true;
}
