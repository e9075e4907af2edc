/*
 * Builds handlers for the channels of a feature that isn't offered.
 */
import type { MessageChannel, RequestChannel } from "../../contract";
import type { MessageHandlers, RequestHandlers } from ".";

/**
 * Building the handlers throws nothing. Each one throws when it's called, so the request fails
 * with a message.
 */
export function refuse<C extends RequestChannel>(what: string, channels: C[]): Pick<RequestHandlers, C> {
  const refusal = () => {
    throw new Error(`${what} isn't available in this version of Vantre.`);
  };
  return Object.fromEntries(channels.map((channel) => [channel, refusal])) as unknown as Pick<
    RequestHandlers,
    C
  >;
}

/**
 * A message gets no answer, so its handler does nothing.
 */
export function ignore<C extends MessageChannel>(channels: C[]): Pick<MessageHandlers, C> {
  return Object.fromEntries(channels.map((channel) => [channel, () => {}])) as unknown as Pick<
    MessageHandlers,
    C
  >;
}
