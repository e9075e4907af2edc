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

/** The kinds of members that a bridge object is made of, typed by their channel. */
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

    /** the listener gets the event record and the arguments; answers the unsubscribe function */
    rawSubscription:
      <C extends EventChannel>(channel: C) =>
      (listener: RawEventListener<C>): Unsubscribe =>
        onRaw(channel, listener),

    /** the listener gets the payload alone; answers the unsubscribe function */
    subscription:
      <C extends EventChannel>(channel: C) =>
      (listener: PayloadListener<C>): Unsubscribe =>
        onRaw(channel, payloadOnly<C>()(listener)),

    /** the listener gets what `project` makes of the event's arguments */
    projected:
      <C extends EventChannel, Given extends unknown[]>(
        channel: C,
        project: (...args: Parameters<Events[C]>) => Given,
      ) =>
      (listener: (...given: Given) => void): Unsubscribe =>
        onRaw(channel, ((_event: object, ...args: Parameters<Events[C]>) =>
          listener(...project(...args))) as RawEventListener<C>),

    /** a subscription that is ended by its paired remover, given the same function */
    bare: <C extends EventChannel>(channel: C) => ({
      add: (listener: RawEventListener<C>): void => transport.on(channel, listener),
      remove: (listener: RawEventListener<C>): void => transport.off(channel, listener),
    }),

    /**
     * Registers a listener at most once, however often it subscribes, and finds it again by the function
     * that the window gave.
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
