/** Providers that couldn't be reached are tried again after growing pauses, and at once when the network is back. */

const FIRST_PAUSE_MS = 15_000;
const LONGEST_PAUSE_MS = 10 * 60_000;

interface Waiting {
  pause: number;
  timer: ReturnType<typeof setTimeout>;
  run: () => void;
}

const waiting = new Map<string, Waiting>();

export function tryAgainLater(providerId: string, run: () => void): void {
  const before = waiting.get(providerId);
  clearTimeout(before?.timer);
  const pause = before ? Math.min(before.pause * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS;
  waiting.set(providerId, { pause, timer: setTimeout(run, pause), run });
}

export function stopTrying(providerId: string): void {
  clearTimeout(waiting.get(providerId)?.timer);
  waiting.delete(providerId);
}

globalThis.window?.addEventListener?.("online", () => {
  for (const { timer, run } of waiting.values()) {
    clearTimeout(timer);
    run();
  }
});
