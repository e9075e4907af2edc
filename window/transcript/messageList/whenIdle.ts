/** How long to wait in browsers that don't tell when they are idle. */
const PAUSE_MS = 50;

/** Calls back once the window has nothing else to do. The returned function ends the wait. */
export function whenIdle(callback: () => void): () => void {
  if (!window.requestIdleCallback) {
    const timer = setTimeout(callback, PAUSE_MS);
    return () => clearTimeout(timer);
  }
  const waiting = requestIdleCallback(callback);
  return () => cancelIdleCallback(waiting);
}
