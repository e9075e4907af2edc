/** The pause in browsers without `requestIdleCallback`. */
const PAUSE_MS = 50;

/** Calls back once the window is idle. The returned function cancels that. */
export function whenIdle(callback: () => void): () => void {
  if (!window.requestIdleCallback) {
    const timer = setTimeout(callback, PAUSE_MS);
    return () => clearTimeout(timer);
  }
  const waiting = requestIdleCallback(callback);
  return () => cancelIdleCallback(waiting);
}
