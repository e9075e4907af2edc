import type { ConnectionState } from "./socketTransport";

/** Until the first connection is open, calls wait for it. */
let state: ConnectionState = "connected";
const waiting = new Set<(isThere: boolean) => void>();

const lossListeners = new Set<() => void>();

export function setConnection(next: ConnectionState): void {
  const isLost = isHostConnected() && next !== "connected";
  state = next;
  if (isLost) for (const listener of [...lossListeners]) listener();
  if (state === "connecting") return;
  for (const answer of waiting) answer(isHostConnected());
  waiting.clear();
}

export const isHostConnected = (): boolean => state === "connected";

/** Answers once it's known whether a connection that broke is back. */
export const hostConnected = (): Promise<boolean> =>
  state === "connecting" ? new Promise((answer) => waiting.add(answer)) : Promise.resolve(isHostConnected());

/** Hears when the host is lost. Until it has proved itself again, any other program may have its port. */
export function onHostLost(listener: () => void): () => void {
  lossListeners.add(listener);
  return () => void lossListeners.delete(listener);
}
