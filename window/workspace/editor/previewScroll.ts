import { findPart } from "../../transcript";

const MAX_POSITIONS = 500;
/** how far each preview was scrolled, or the name of the part that a link leads to */
const positions = new Map<string, number | string>();

/** Remembers where a preview stands; the oldest position gives way. */
export function rememberScroll(path: string, position: number | string): void {
  positions.delete(path);
  positions.set(path, position);
  const [oldest] = positions.keys();
  if (positions.size > MAX_POSITIONS) positions.delete(oldest);
}

/** previews on the page, which go to the remembered place */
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
 * Scrolls the element back to where the user was, and stays with it while its content still grows. Answers a
 * function that ends it early. `onDone` is called in either case.
 */
export function restoreScroll(element: HTMLElement, path: string, onDone: () => void): () => void {
  const position = positions.get(path) ?? 0;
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
    const isThere = Math.abs(element.scrollTop - target) <= 1 && stableFrames >= STABLE_FRAMES;
    if (!isThere && ++frames < MAX_FRAMES) {
      frame = requestAnimationFrame(step);
      return;
    }
    if (typeof position === "string") rememberScroll(path, element.scrollTop);
    end();
  };
  frame = requestAnimationFrame(step);
  return end;
}
