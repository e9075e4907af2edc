/** The longest time that a model can let a call take. */
export const MOST_SECONDS = 3600;

/** From this number on, a time limit counts as milliseconds, which models often write. */
const LEAST_MILLISECONDS = 30_000;

export const readSeconds = (timeout: number): number =>
  Math.min(Math.max(1, timeout >= LEAST_MILLISECONDS ? Math.round(timeout / 1000) : timeout), MOST_SECONDS);
