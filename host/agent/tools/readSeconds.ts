/** The longest time that a model can let a call take. */
export const MOST_SECONDS = 3600;

/** Reads a time limit in seconds. Models often write milliseconds, so a number above the limit is taken for these. */
export const readSeconds = (timeout: number): number =>
  Math.min(Math.max(1, timeout > MOST_SECONDS ? timeout / 1000 : timeout), MOST_SECONDS);
