interface RestoreLoop {
  /** false once another restore has begun */
  isCurrent(): boolean;
  scroll(): void;
  contentHeight(): number;
  /** whether the target position is reached; missing if the target is the end of the list */
  hasArrived?: () => boolean;
  onDone(): void;
}

const MOST_FURTHER_STEPS = 90;
const STABLE_STEPS = 3;

/** Scrolls again and again while the rows get their heights, until the target is reached or it takes too long. */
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
