import type { StartReads } from "../../contract";

/** in the error of a call whose answer can't come any more: the host may have done what was asked, or not */
export const CONNECTION_LOST = "The connection to Vantre was lost.";

/** The road to the host, as the bridge uses it. Tests put their own in its place. */
export interface Transport {
  /** rejects with `Error invoking remote method '<channel>': <the host's error>` */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  /** an answer that came with the page */
  sendSync<C extends keyof StartReads>(channel: C): StartReads[C] | null | undefined;
  /** a listener gets an event record first, then the event's arguments */
  on(channel: string, listener: RawListener): void;
  off(channel: string, listener: RawListener): void;
  /** removes the listeners of every part of the window */
  offAll(channel: string): void;
  /** tells this window's listeners what happened in the window itself, as if the host had sent it */
  emit(channel: string, ...args: unknown[]): void;
}

// biome-ignore lint/suspicious/noExplicitAny: each channel has arguments of its own, typed by the bridge's members
export type RawListener = (event: object, ...args: any[]) => void;
