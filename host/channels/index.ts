import type { Answer, MessageChannel, Messages, RequestChannel, Requests } from "../../contract";
import type { Sendable } from "./packParts";

/** The page that a request or message came from. A page is what one of Vantre's windows has loaded. */
export interface Caller {
  /** stays the same when the page reloads */
  windowId: string;
  /** new for each loaded page */
  pageId: string;
}

type Handler<Channel extends (...args: never[]) => unknown, Result> = (
  caller: Caller,
  ...args: Parameters<Channel>
) => Result;

export type RequestHandlers = {
  [C in RequestChannel]: Handler<Requests[C], Answer<C> | Promise<Answer<C>> | Promise<Sendable<Answer<C>>>>;
};
export type MessageHandlers = { [C in MessageChannel]: Handler<Messages[C], void> };

/**
 * The functions of one feature that Vantre's windows can call. A request gets an answer, and a message gets none. `R`
 * lists the names of the feature's requests, and `M` those of its messages.
 */
export interface Family<R extends RequestChannel = never, M extends MessageChannel = never> {
  requests: Pick<RequestHandlers, R>;
  messages: Pick<MessageHandlers, M>;
}

export type HandlerKind = keyof Family;
export type AnyFamily = Record<HandlerKind, object>;
export type AnyHandler = (caller: Caller, ...args: unknown[]) => unknown;
export type FindHandler = (kind: HandlerKind, channel: string) => AnyHandler | undefined;
