interface RestoreLoop {
  /** false once another restore has begun */
  isCurrent(): boolean;
  /** goes to the target */
  scroll(): void;
  contentHeight(): number;
  /** whether a target within the list is reached; nothing for the end of the list */
  hasArrived?: () => boolean;
  onDone(): void;
}

const MOST_FURTHER_STEPS = 90;
const STABLE_STEPS = 3;

/** Scrolls again and again while rows take their heights, until the place is reached or it took too long. */
export function runScrollRestoreLoop({
  isCurrent,
  scroll,
  contentHeight,
  hasArrived,
  onDone,
}: RestoreLoop): void {
  let lastHeight: number | undefined;
  let stable = 0;
  const step = (budget: number) => {
    if (!isCurrent()) return;
    scroll();
    const height = contentHeight();
    stable = height === lastHeight ? stable + 1 : 0;
    lastHeight = height;
    const isThere = hasArrived ? hasArrived() : stable >= STABLE_STEPS;
    if (isThere || budget === 0) onDone();
    else requestAnimationFrame(() => step(budget - 1));
  };
  step(MOST_FURTHER_STEPS);
}
