import type { MessageChannel, RequestChannel } from "../../contract";
import type { AnyFamily, AnyHandler, Family, HandlerKind } from ".";

export interface FirstUse<Thing> {
  (): Promise<Thing>;
  /** the thing, once it's loaded */
  now?: Thing;
}

/** Returns a function that calls `open` at its first use. Later uses get the same result. */
export function firstUse<Thing>(open: () => Promise<Thing>): FirstUse<Thing> {
  let opening: Promise<Thing> | undefined;
  const use: FirstUse<Thing> = () => {
    opening ??= open().then((thing) => {
      use.now = thing;
      return thing;
    });
    return opening;
  };
  return use;
}

type Beginning<Channel, Prefix extends string> = Extract<Channel, `${Prefix}${string}`>;

/**
 * The functions of one feature that Vantre's windows can call. The name of such a function is its channel.
 * All channels of a feature begin alike, for example with "mcp:". The feature's code is only loaded when one
 * of the functions is called.
 */
export interface LaterFamily<Handlers> {
  takes(channel: string): boolean;
  find(kind: HandlerKind, channel: string): AnyHandler | undefined;
  /** never set; tells the compiler the handlers' types */
  handlers?: Handlers;
}

export const handlerIn = (family: AnyFamily, kind: HandlerKind, channel: string): AnyHandler | undefined =>
  Object.hasOwn(family[kind], channel) ? Reflect.get(family[kind], channel) : undefined;

/**
 * Returns the handlers for all channels whose names begin with one of `prefixes`. `open` loads their code. It's called
 * at the first use of such a channel.
 *
 * Some of these channels are used by every window at its start. `atHand` contains handlers for them that work without
 * the code.
 */
export function familyOnFirstUse<
  Prefix extends string,
  R extends RequestChannel = never,
  M extends MessageChannel = never,
>(
  prefixes: Prefix[],
  open: () => Promise<
    NoInfer<
      Family<Exclude<Beginning<RequestChannel, Prefix>, R>, Exclude<Beginning<MessageChannel, Prefix>, M>>
    >
  >,
  atHand = { requests: {}, messages: {} } as Family<R, M>,
): LaterFamily<Family<Beginning<RequestChannel, Prefix>, Beginning<MessageChannel, Prefix>>> {
  const family = firstUse(open);
  let isWanted = false;
  return {
    takes: (channel) => prefixes.some((prefix) => channel.startsWith(prefix)),
    find(kind, channel) {
      const standIn = handlerIn(atHand, kind, channel);
      const handlerOf = (opened: AnyFamily) => handlerIn(opened, kind, channel) ?? standIn;
      if (family.now) return handlerOf(family.now);
      if (standIn && !isWanted) return standIn;
      isWanted = true;
      return (...args) =>
        family().then((opened) => {
          const handler = handlerOf(opened);
          if (!handler) throw new Error(`No handler registered for '${channel}'`);
          return handler(...args);
        });
    },
  };
}
