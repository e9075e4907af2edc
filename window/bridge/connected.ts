import type { ConnectionState } from "./socketTransport";

/** Until the first connection is open, calls wait for it. */
let state: ConnectionState = "connected";
const waiting = new Set<(isThere: boolean) => void>();

export function setConnection(next: ConnectionState): void {
  state = next;
  if (state === "connecting") return;
  for (const answer of waiting) answer(isHostConnected());
  waiting.clear();
}

export const isHostConnected = (): boolean => state === "connected";

/** Answers once it's known whether a connection that broke is back. */
export const hostConnected = (): Promise<boolean> =>
  state === "connecting" ? new Promise((answer) => waiting.add(answer)) : Promise.resolve(isHostConnected());
