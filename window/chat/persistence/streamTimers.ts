/** Streamed updates are collected until they pause, but never longer than the maximum. */
const STREAM_UPSERT_DEBOUNCE_MS = 1500;
const STREAM_UPSERT_MAX_WAIT_MS = 2000;

export function createStreamTimers(flush: () => void) {
  let idle = setTimeout(flush, STREAM_UPSERT_DEBOUNCE_MS);
  const maximum = setTimeout(flush, STREAM_UPSERT_MAX_WAIT_MS);
  return {
    restartIdle: () => {
      clearTimeout(idle);
      idle = setTimeout(flush, STREAM_UPSERT_DEBOUNCE_MS);
    },
    clear: () => {
      clearTimeout(idle);
      clearTimeout(maximum);
    },
  };
}

export type StreamTimers = ReturnType<typeof createStreamTimers>;
