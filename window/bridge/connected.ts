import type { ConnectionState } from "./socketTransport";

/** "connected" from the start, since calls wait until the first connection is open. */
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

/** Resolves when a broken connection is restored or given up. Returns whether there is a connection. */
export const hostConnected = (): Promise<boolean> =>
  state === "connecting" ? new Promise((answer) => waiting.add(answer)) : Promise.resolve(isHostConnected());

/** Calls the listener when the connection is lost. From then on, another program may be using the host's port. */
export function onHostLost(listener: () => void): () => void {
  lossListeners.add(listener);
  return () => void lossListeners.delete(listener);
}
