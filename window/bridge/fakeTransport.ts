import type { RawListener, Transport } from "./transport";

export interface FakeTransport extends Transport {
  /** all sent messages as [channel, ...arguments] */
  sent: unknown[][];
  /** sets the handler for a channel's requests; without one, they are rejected */
  answer(channel: string, handler: (...args: never[]) => unknown): void;
}

/** Replaces the host in tests. Values are copied in both directions, like on a real connection. */
export function createFakeTransport(startReads: Record<string, unknown> = {}): FakeTransport {
  const listeners = new Map<string, Set<RawListener>>();
  const handlers = new Map<string, (...args: never[]) => unknown>();
  const sent: unknown[][] = [];
  return {
    sent,
    answer: (channel, handler) => void handlers.set(channel, handler),
    emit: (channel, ...args) => {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, ...structuredClone(args));
    },
    invoke: async (channel, ...args) => {
      sent.push([channel, ...structuredClone(args)]);
      const handler = handlers.get(channel);
      try {
        if (!handler) throw new Error(`No handler registered for '${channel}'`);
        return structuredClone(await handler(...(structuredClone(args) as never[])));
      } catch (error) {
        throw new Error(`Error invoking remote method '${channel}': ${error}`);
      }
    },
    send: (channel, ...args) => void sent.push([channel, ...structuredClone(args)]),
    sendSync: (channel) => startReads[channel] as never,
    on: (channel, listener) => {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
    },
    off: (channel, listener) => void listeners.get(channel)?.delete(listener),
    offAll: (channel) => void listeners.delete(channel),
  };
}
