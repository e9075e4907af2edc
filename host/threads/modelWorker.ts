import { type MessagePort, parentPort } from "node:worker_threads";
import type { ModelCallError, ModelPart } from "../models/modelCall";
import { streamAnswer, type WireRequest } from "../models/streamAnswer";

/** Speaks with all model providers. Each request comes over a port of its own, and ends when that closes. */

export type AnswerNews =
  { part: ModelPart } | { failure: Pick<ModelCallError, "message" | "details"> } | { isOver: true };

parentPort?.on("message", (port: MessagePort) => {
  const tell = (news: AnswerNews) => port.postMessage(news);
  port.on("message", async (request: WireRequest) => {
    const call = new AbortController();
    const abort = () => call.abort();
    port.once("close", abort);
    try {
      for await (const part of streamAnswer(request, call.signal)) tell({ part });
      tell({ isOver: true });
    } catch (error) {
      const { message, details } = error as ModelCallError;
      tell({ failure: { message, details } });
    }
    // A connection whose answer is complete can serve the next request.
    port.off("close", abort);
  });
});
// A fault with one answer must not cut off the others.
for (const kind of ["uncaughtException", "unhandledRejection"] as const) process.on(kind, console.error);
