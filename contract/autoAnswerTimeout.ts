const DEFAULT_SECONDS = 120;
const MIN_SECONDS = 10;
const MAX_SECONDS = 3600;

/** How many seconds a question of the agent waits before it's answered automatically. */
export function normalizeAutoAnswerTimeout(value: unknown): number {
  const seconds = value === null || value === undefined ? Number.NaN : Number(value);
  if (Number.isNaN(seconds)) return DEFAULT_SECONDS;
  return Math.min(MAX_SECONDS, Math.max(MIN_SECONDS, Math.round(seconds)));
}
