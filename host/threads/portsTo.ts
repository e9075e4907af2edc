/*
 * Hands out message ports that all lead to one thread, started with the first port and ended once
 * none has been open for `REST_MS`.
 */
import { MessageChannel, type MessagePort, SHARE_ENV, type Worker } from "node:worker_threads";
import { REST_MS, startWorker, type WorkerProgram } from "./startWorker";

/** Returns a function that opens a port to a thread that runs `program`. All ports share one thread. */
export function portsTo(program: WorkerProgram): () => MessagePort {
  let thread: Worker | undefined;
  let openPorts = 0;
  let resting: NodeJS.Timeout | undefined;

  function start(): Worker {
    const started = startWorker(program, { env: SHARE_ENV });
    started.unref();
    return started.on("error", console.error).once("exit", () => {
      // A thread ended by `end` may exit after its successor has started, so it clears the
      // variable only if that still holds itself.
      if (thread === started) thread = undefined;
    });
  }

  function end(): void {
    void thread?.terminate();
    thread = undefined;
  }

  return () => {
    const { port1, port2 } = new MessageChannel();
    clearTimeout(resting);
    thread ??= start();
    thread.postMessage(port2, [port2]);
    openPorts++;
    return port1.once("close", () => {
      if (--openPorts === 0) resting = setTimeout(end, REST_MS).unref();
    });
  };
}
