import { linkedAbort } from "../async/linkedAbort";
import { localPortOf } from "./localServers";
import type { CallModel, ModelPart } from "./modelCall";

/**
 * A model server on this computer handles one request at a time. Chats are more urgent than small tasks such as writing
 * a title. So a small task waits while a chat uses the server. If a chat begins during a small task, the task is
 * stopped and starts again later.
 */
export function createLocalTurns(callModel: CallModel) {
  const working = new Map<number, number>();
  const small = new Set<{ port: number; putAside(): void }>();
  const whenFree: (() => void)[] = [];

  /** Notes that a chat begins to use the server. Call the returned function when the chat is done. */
  function begin(endpoint: string): () => void {
    const port = localPortOf(endpoint);
    if (port === undefined) return () => {};
    working.set(port, (working.get(port) ?? 0) + 1);
    for (const task of small) if (task.port === port) task.putAside();
    return () => {
      working.set(port, (working.get(port) ?? 1) - 1);
      for (const wake of whenFree.splice(0)) wake();
    };
  }

  async function* callWhenFree(call: Parameters<CallModel>[0], port: number): AsyncIterable<ModelPart> {
    while (!call.signal.aborted) {
      if (working.get(port)) {
        await new Promise<void>((resolve) => {
          whenFree.push(resolve);
          call.signal.addEventListener("abort", () => resolve(), { once: true });
        });
        continue;
      }
      const attempt = linkedAbort(call.signal);
      const task = { port, putAside: () => attempt.abort("A chat goes first.") };
      small.add(task);
      try {
        const parts: ModelPart[] = [];
        for await (const part of callModel({ ...call, signal: attempt.signal })) parts.push(part);
        if (!attempt.signal.aborted) return yield* parts;
      } finally {
        small.delete(task);
        attempt.release();
      }
    }
  }

  return {
    begin,
    callModel: ((call) => {
      const port = call.givesWay ? localPortOf(call.preset.apiEndpoint) : undefined;
      return port === undefined ? callModel(call) : callWhenFree(call, port);
    }) satisfies CallModel,
  };
}
export type LocalTurns = ReturnType<typeof createLocalTurns>;
