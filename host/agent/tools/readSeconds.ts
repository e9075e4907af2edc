/** The longest time limit that a model can set for a tool call, in seconds. */
export const MOST_SECONDS = 3600;

/**
 * Models often give a time limit in milliseconds instead of seconds. Numbers from this one on are read as milliseconds.
 */
const LEAST_MILLISECONDS = 30_000;

export const readSeconds = (timeout: number): number =>
  Math.min(Math.max(1, timeout >= LEAST_MILLISECONDS ? Math.round(timeout / 1000) : timeout), MOST_SECONDS);
