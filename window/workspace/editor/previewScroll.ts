const MAX_POSITIONS = 500;
const positions = new Map<string, number>();

/** Remembers how far a preview was scrolled; the oldest position gives way. */
export function rememberScroll(path: string, offset: number): void {
  positions.delete(path);
  positions.set(path, offset);
  const [oldest] = positions.keys();
  if (positions.size > MAX_POSITIONS) positions.delete(oldest);
}

const rememberedScroll = (path: string): number => positions.get(path) ?? 0;

const STABLE_FRAMES = 3;
const MAX_FRAMES = 90;

/**
 * Scrolls the element back to where the user was, and stays with it while its content still grows. Answers a
 * function that ends it early. `onDone` is called in either case.
 */
export function restoreScroll(element: HTMLElement, path: string, onDone: () => void): () => void {
  const target = rememberedScroll(path);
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
    element.scrollTop = target;
    stableFrames = element.scrollHeight === height ? stableFrames + 1 : 0;
    height = element.scrollHeight;
    const isThere = Math.abs(element.scrollTop - target) <= 1 && stableFrames >= STABLE_FRAMES;
    if (isThere || ++frames >= MAX_FRAMES) end();
    else frame = requestAnimationFrame(step);
  };
  frame = requestAnimationFrame(step);
  return end;
}
