import { on } from "node:events";
import type { AnswerNews } from "../threads/modelWorker";
import { portsTo } from "../threads/portsTo";
import { ModelCallError, type ModelPart } from "./modelCall";
import type { WireRequest } from "./streamAnswer";

const openPort = portsTo("modelWorker");

/** Starts the thread for a request that is about to come. */
export const expectModelCall = (): void => openPort().close();

/**
 * `streamAnswer` in a thread: only to load the protocols' packages would hold the host's loop far too long, and
 * their memory goes with the thread when no model is asked any more.
 */
export async function* answerFromThread(
  request: WireRequest,
  signal: AbortSignal,
): AsyncGenerator<ModelPart> {
  signal.throwIfAborted();
  const port = openPort();
  const close = () => port.close();
  const closed = new AbortController();
  port.once("close", () => closed.abort());
  signal.addEventListener("abort", close);
  try {
    port.postMessage(request);
    for await (const [news] of on(port, "message", { signal: closed.signal }) as AsyncIterable<
      [AnswerNews]
    >) {
      if ("isOver" in news) return;
      if ("failure" in news) throw new ModelCallError(news.failure.message, news.failure.details);
      yield news.part;
    }
  } catch (error) {
    if (error instanceof ModelCallError || !closed.signal.aborted) throw error;
    throw new ModelCallError("premature close: the answer was broken off", { connectionLost: true });
  } finally {
    signal.removeEventListener("abort", close);
    close();
  }
}
