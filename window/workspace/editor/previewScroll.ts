import { findPart } from "../../transcript";

const MAX_POSITIONS = 500;
/** the scroll position of each preview, or the name of a heading or note to which it should scroll */
const positions = new Map<string, number | string>();

export function rememberScroll(path: string, position: number | string): void {
  positions.delete(path);
  positions.set(path, position);
  const [oldest] = positions.keys();
  if (positions.size > MAX_POSITIONS) positions.delete(oldest);
}

/** called when a preview should scroll to its remembered position */
const shown = new Set<(path: string) => void>();

export function onPartWanted(listener: (path: string) => void): () => void {
  shown.add(listener);
  return () => void shown.delete(listener);
}

export function showPart(path: string, name: string): void {
  rememberScroll(path, name);
  for (const listener of shown) listener(path);
}

function offsetOf(position: number | string, page: HTMLElement): number {
  if (typeof position === "number") return position;
  const part = findPart(page, position);
  if (!part) return 0;
  const offset = page.scrollTop + part.getBoundingClientRect().top - page.getBoundingClientRect().top;
  return Math.min(offset, page.scrollHeight - page.clientHeight);
}

const STABLE_FRAMES = 3;
const MAX_FRAMES = 90;

/**
 * Restores the scroll position, and repeats that while the content grows. The returned function stops it
 * early. `onDone` is called in both cases. `isWhole` tells whether the whole text is drawn.
 */
export function restoreScroll(
  element: HTMLElement,
  path: string,
  isWhole: { readonly current: boolean },
  onDone: () => void,
): () => void {
  const position = positions.get(path) ?? 0;
  if (element.scrollTop === position) {
    onDone();
    return () => {};
  }
  let frame = 0;
  let frames = 0;
  let stableFrames = 0;
  let height = -1;
  let isOver = false;
  element.style.visibility = "hidden";
  const end = () => {
    if (isOver) return;
    isOver = true;
    cancelAnimationFrame(frame);
    element.style.visibility = "";
    onDone();
  };
  const step = () => {
    const target = offsetOf(position, element);
    element.scrollTop = target;
    stableFrames = element.scrollHeight === height ? stableFrames + 1 : 0;
    height = element.scrollHeight;
    // A position is shown as soon as the text reaches so far. A heading may only come with the rest of the text.
    const isSettled = isWhole.current ? stableFrames >= STABLE_FRAMES : typeof position === "number";
    const isThere = Math.abs(element.scrollTop - target) <= 1 && isSettled;
    if (!isThere && (!isWhole.current || ++frames < MAX_FRAMES)) {
      frame = requestAnimationFrame(step);
      return;
    }
    if (typeof position === "string") rememberScroll(path, element.scrollTop);
    end();
  };
  frame = requestAnimationFrame(step);
  return end;
}
