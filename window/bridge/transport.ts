import type { StartReads } from "../../contract";

/** the error of a call that lost its connection; the host may or may not have done the work */
export const CONNECTION_LOST = "The connection to Vantre was lost.";

/** The connection to the host. Tests replace it. */
export interface Transport {
  /** rejects with `Error invoking remote method '<channel>': <the host's error>` */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  /** reads a value that was loaded with the page */
  sendSync<C extends keyof StartReads>(channel: C): StartReads[C] | null | undefined;
  /** listeners get an event record first, followed by the event's arguments */
  on(channel: string, listener: RawListener): void;
  off(channel: string, listener: RawListener): void;
  /** removes all listeners of the channel in the whole window */
  offAll(channel: string): void;
  /** calls this window's listeners as if the host had sent the event */
  emit(channel: string, ...args: unknown[]): void;
}

// biome-ignore lint/suspicious/noExplicitAny: each channel has its own arguments, typed by the bridge's members
export type RawListener = (event: object, ...args: any[]) => void;
