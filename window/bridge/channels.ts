import type {
  Answer,
  EventChannel,
  Events,
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
} from "../../contract";
import type { Transport } from "./transport";

export type RawEventListener<C extends EventChannel> = (
  event: object,
  ...args: Parameters<Events[C]>
) => void;
export type PayloadListener<C extends EventChannel> = (payload: Parameters<Events[C]>[0]) => void;
export type Unsubscribe = () => void;

export type Channels = ReturnType<typeof createChannels>;

/** Makes the members of objects such as `window.hostAPI`. Each member gets its type from its channel. */
export function createChannels(transport: Transport) {
  const onRaw = <C extends EventChannel>(channel: C, listener: RawEventListener<C>): Unsubscribe => {
    transport.on(channel, listener);
    return () => transport.off(channel, listener);
  };

  return {
    request:
      <C extends RequestChannel>(channel: C) =>
      (...args: Parameters<Requests[C]>) =>
        transport.invoke(channel, ...args) as Promise<Awaited<Answer<C>>>,

    message:
      <C extends MessageChannel>(channel: C) =>
      (...args: Parameters<Messages[C]>): void =>
        transport.send(channel, ...args),

    /** the listener gets the event record and all arguments; returns a function to unsubscribe */
    rawSubscription:
      <C extends EventChannel>(channel: C) =>
      (listener: RawEventListener<C>): Unsubscribe =>
        onRaw(channel, listener),

    /** the listener gets only the payload; returns a function to unsubscribe */
    subscription:
      <C extends EventChannel>(channel: C) =>
      (listener: PayloadListener<C>): Unsubscribe =>
        onRaw(channel, payloadOnly<C>()(listener)),

    /** the listener gets the result of `project`, which is called with the event's arguments */
    projected:
      <C extends EventChannel, Given extends unknown[]>(
        channel: C,
        project: (...args: Parameters<Events[C]>) => Given,
      ) =>
      (listener: (...given: Given) => void): Unsubscribe =>
        onRaw(channel, ((_event: object, ...args: Parameters<Events[C]>) =>
          listener(...project(...args))) as RawEventListener<C>),

    /** a pair of functions to add and remove the same listener */
    bare: <C extends EventChannel>(channel: C) => ({
      add: (listener: RawEventListener<C>): void => transport.on(channel, listener),
      remove: (listener: RawEventListener<C>): void => transport.off(channel, listener),
    }),

    /**
     * Registers a listener only once, even if it's added several times. It's removed by the function that was
     * passed in, although a wrapper is registered.
     */
    byListener: <C extends EventChannel, Listener extends object>(
      channel: C,
      wrap: (listener: Listener) => RawEventListener<C>,
    ) => {
      const registered = new Map<Listener, RawEventListener<C>>();
      const remove = (listener: Listener): void => {
        const wrapped = registered.get(listener);
        if (wrapped) transport.off(channel, wrapped);
        registered.delete(listener);
      };
      const add = (listener: Listener): Unsubscribe => {
        remove(listener);
        const wrapped = wrap(listener);
        registered.set(listener, wrapped);
        transport.on(channel, wrapped);
        return () => remove(listener);
      };
      return { add, remove };
    },
  };
}

export const payloadOnly =
  <C extends EventChannel>() =>
  (listener: PayloadListener<C>): RawEventListener<C> =>
  (_event, ...args) =>
    listener(args[0]);
