import { type MessagePort, parentPort } from "node:worker_threads";
import { type ListChange, withChange } from "./listChange";
import type { ModelCallError, ModelPart } from "./modelCall";
import { streamAnswer, type WireRequest } from "./streamAnswer";

/** This file runs in a worker thread, which calls the models. `answerFromThread.ts` sends it the orders. */

type Options = Required<WireRequest["options"]>;

/**
 * Asks for an answer, or ends one. So that a long conversation isn't sent again with every order, `prompt` and `tools`
 * contain only what has changed since the previous order.
 */
export type ModelOrder =
  | {
      id: number;
      request: WireRequest;
      prompt: ListChange<Options["prompt"][0]>;
      tools: ListChange<Options["tools"][0]>;
    }
  | { id: number; isAborted: true };

/** What the thread reports about an answer: one part after another. The last report is a "finish" part or a failure. */
export type AnswerNews = { part: ModelPart } | { failure: Pick<ModelCallError, "message" | "details"> };

parentPort?.on("message", (port: MessagePort) => {
  const calls = new Map<number, AbortController>();
  let prompt: Options["prompt"] = [];
  let tools: Options["tools"] = [];

  port.on("message", async (order: ModelOrder) => {
    const { id } = order;
    if ("isAborted" in order) return calls.get(id)?.abort();
    const tell = (news: AnswerNews) => port.postMessage([id, news]);
    const call = new AbortController();
    calls.set(id, call);
    prompt = withChange(prompt, order.prompt);
    tools = withChange(tools, order.tools);
    const request = { ...order.request, options: { ...order.request.options, prompt, tools } };
    try {
      for await (const part of streamAnswer(request, call.signal)) tell({ part });
    } catch (error) {
      const { message, details } = error as ModelCallError;
      tell({ failure: { message, details } });
    }
    calls.delete(id);
  });
});
// An error in one answer must not end the thread, in which other answers may be going on.
for (const kind of ["uncaughtException", "unhandledRejection"] as const) process.on(kind, console.error);
