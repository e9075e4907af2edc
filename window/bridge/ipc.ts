/*
 * Offers typed access to the transport by channel name, with a set of permitted names for each
 * operation. A call first looks its channel up in the set and then goes to the transport
 * unchanged. The types restrict callers at compile time, and the sets do so while the program
 * runs.
 */
import type {
  Answer,
  EventChannel,
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
} from "../../contract";
import type { RawEventListener, Unsubscribe } from "./channels";
import { INVOKABLE, LISTENABLE, REMOVABLE, SENDABLE } from "./ipcChannels";
import type { Transport } from "./transport";

export interface Ipc {
  invoke<C extends RequestChannel>(channel: C, ...args: Parameters<Requests[C]>): Promise<Awaited<Answer<C>>>;
  on<C extends EventChannel>(channel: C, listener: RawEventListener<C>): Unsubscribe;
  send<C extends MessageChannel>(channel: C, ...args: Parameters<Messages[C]>): void;
  removeListener<C extends EventChannel>(channel: C, listener: RawEventListener<C>): void;
}

/** Access to channels by name. Each operation only allows the channels in its list. */
export function createIpc(transport: Transport): Ipc {
  const invokable = new Set<string>(INVOKABLE);
  const listenable = new Set<string>(LISTENABLE);
  const sendable = new Set<string>(SENDABLE);
  const removable = new Set<string>(REMOVABLE);
  const refuse = (operation: string, channel: string): never => {
    throw new Error(`ipc.${operation}: Channel ${channel} not allowed`);
  };

  const ipc = {
    // A refused channel gives a rejected promise instead of an exception, so callers handle it
    // like a failed request.
    invoke: (channel: string, ...args: unknown[]) =>
      invokable.has(channel)
        ? transport.invoke(channel, ...args)
        : Promise.reject(new Error(`Channel ${channel} not allowed`)),
    on: (channel: string, listener: RawEventListener<EventChannel>) => {
      if (!listenable.has(channel)) refuse("on", channel);
      transport.on(channel, listener);
      return () => transport.off(channel, listener);
    },
    send: (channel: string, ...args: unknown[]) => {
      if (!sendable.has(channel)) refuse("send", channel);
      transport.send(channel, ...args);
    },
    // An unlisted channel is ignored here, whereas on and send throw.
    removeListener: (channel: string, listener: RawEventListener<EventChannel>) => {
      if (removable.has(channel)) transport.off(channel, listener);
    },
  };
  // The functions above take plain strings, so the cast restores the link between each channel and
  // its types.
  return ipc as unknown as Ipc;
}
