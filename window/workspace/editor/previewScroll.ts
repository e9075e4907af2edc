import { blockFinder, findPart } from "../../transcript";

const MAX_POSITIONS = 500;

/** A position in the text, which is shown in the middle of the view. */
interface TextPosition {
  at: number;
}
/** a scroll position, a place in the text, or the name of a heading or note */
type Position = number | TextPosition | string;

/** where each preview should scroll to */
const positions = new Map<string, Position>();

export function rememberScroll(path: string, position: Position): void {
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

const topIn = (page: HTMLElement, part: Element): number =>
  page.scrollTop + part.getBoundingClientRect().top - page.getBoundingClientRect().top;

interface Landmark {
  at: number;
  top: number;
}

/** Finds where the blocks of the text begin, in the text and on the page, and where both end. */
function landmarkFinder(page: HTMLElement, text: string): () => Landmark[] {
  const findBlocks = blockFinder(text);
  return () => [
    { at: 0, top: 0 },
    ...findBlocks(page).map(({ at, block }) => ({ at, top: topIn(page, block) })),
    { at: text.length, top: page.scrollHeight },
  ];
}

/** Converts a position in the text to one on the page, or the reverse. Between two landmarks it's estimated. */
function convert(value: number, from: "at" | "top", landmarks: Landmark[]): number {
  const to = from === "at" ? "top" : "at";
  const next = landmarks.findIndex((landmark) => landmark[from] > value);
  if (next < 0) return landmarks.at(-1)?.[to] ?? 0;
  const [before, after] = [landmarks[next - 1], landmarks[next]];
  const share = (value - before[from]) / (after[from] - before[from]);
  return before[to] + share * (after[to] - before[to]);
}

/** The position in the text that the preview shows in the middle. Undefined until it has scrolled to its place. */
export function placeShown(path: string, page: HTMLElement, text: string): number | undefined {
  if (page.style.visibility) return undefined;
  const position = positions.get(path);
  // The user hasn't scrolled since this place was shown.
  if (typeof position === "object") return position.at;
  return Math.round(convert(page.scrollTop + page.clientHeight / 2, "top", landmarkFinder(page, text)()));
}

function offsetOfPart(name: string, page: HTMLElement): number {
  const part = findPart(page, name);
  return part ? Math.min(topIn(page, part), page.scrollHeight - page.clientHeight) : 0;
}

/** The scroll position that shows this position of the text in the middle. */
function offsetOfText(at: number, page: HTMLElement, landmarks: Landmark[], isWhole: boolean): number {
  const isDrawn = isWhole || at < (landmarks.at(-2)?.at ?? 0);
  if (!isDrawn) return page.scrollHeight;
  const offset = Math.max(0, convert(at, "at", landmarks) - page.clientHeight / 2);
  return isWhole ? Math.min(offset, page.scrollHeight - page.clientHeight) : offset;
}

const STABLE_FRAMES = 3;
const MAX_FRAMES = 90;

/**
 * Restores the scroll position, and repeats that while the content grows. The returned function stops it
 * early. `onDone` is called in both cases. `isWhole` tells whether the whole `text` is drawn.
 */
export function restoreScroll(
  element: HTMLElement,
  path: string,
  text: string,
  isWhole: { readonly current: boolean },
  onDone: () => void,
): () => void {
  const position = positions.get(path) ?? 0;
  if (element.scrollTop === position) {
    onDone();
    return () => {};
  }
  let findOffset = () => position as number;
  if (typeof position === "string") findOffset = () => offsetOfPart(position, element);
  if (typeof position === "object") {
    const findLandmarks = landmarkFinder(element, text);
    findOffset = () => offsetOfText(position.at, element, findLandmarks(), isWhole.current);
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
    const target = findOffset();
    element.scrollTop = target;
    stableFrames = element.scrollHeight === height ? stableFrames + 1 : 0;
    height = element.scrollHeight;
    // A position is shown as soon as the text reaches so far. A heading may only come with the rest of the text.
    const isSettled = isWhole.current ? stableFrames >= STABLE_FRAMES : typeof position !== "string";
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
