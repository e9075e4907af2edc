import type { RawListener, Transport } from "./transport";

export interface FakeTransport extends Transport {
  /** everything that was sent, as [channel, ...arguments] */
  sent: unknown[][];
  /** answers a channel's requests from now on; a channel without an answer rejects */
  answer(channel: string, handler: (...args: never[]) => unknown): void;
}

/** Stands in for the host in tests. Values are copied both ways, as on the real road. */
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
