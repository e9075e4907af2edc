/*
 * Requests and messages go straight to the socket client, and events come back through `on`, which
 * keeps the function that ends each subscription. `off` and `offAll` find that function by channel
 * and listener.
 */
import type { EventChannel, MessageChannel, RequestChannel } from "../../contract";
import type { RawListener, Transport } from "../../window/bridge/transport";
import { standAlone } from "../../window/chat/testing/standAlone";
import type { SocketClient } from "./socketClient";

standAlone();

/** Connects the window's own code with a running host, without a browser. */
export function createHostTransport(client: SocketClient): Transport {
  const listeners = new Map<string, Map<RawListener, () => void>>();
  const off = (channel: string, listener: RawListener) => {
    listeners.get(channel)?.get(listener)?.();
    listeners.get(channel)?.delete(listener);
  };
  return {
    invoke: async (channel, ...args) => {
      try {
        return await client.request(channel as RequestChannel, ...(args as never));
      } catch (error) {
        // The error's name goes in before its message, which gives the wording of a failed
        // `invoke` in Electron.
        throw new Error(`Error invoking remote method '${channel}': ${error}`);
      }
    },
    send: (channel, ...args) => client.send(channel as MessageChannel, ...(args as never)),
    sendSync: () => undefined,
    on: (channel, listener) => {
      const known = listeners.get(channel) ?? new Map();
      listeners.set(channel, known);
      // The listener gets an empty object in the place of Electron's event, and what the host sent
      // comes second.
      known.set(
        listener,
        client.on(channel as EventChannel, (event) => listener({}, event)),
      );
    },
    off,
    offAll: (channel) => {
      for (const listener of listeners.get(channel)?.keys() ?? []) off(channel, listener);
    },
    emit: () => {},
  };
}
