import type { MessagePort } from "node:worker_threads";
import { portsTo } from "../threads/portsTo";
import { changeOf } from "./listChange";
import { ModelCallError, type ModelPart } from "./modelCall";
import type { AnswerNews, ModelOrder } from "./modelWorker";
import type { WireRequest } from "./streamAnswer";

/** How long the thread is kept after an answer, in case the chat sends its next request. */
const NEXT_ROUND_MS = 2000;

const BROKEN_OFF: AnswerNews = {
  failure: { message: "premature close: the answer was broken off", details: { connectionLost: true } },
};

/** The connection to the worker thread. */
interface Line {
  port: MessagePort;
  listeners: Map<number, (news: AnswerNews) => void>;
  /**
   * Messages and tools of the last request. The thread still has them, so the next request sends only what has changed.
   */
  last: Required<Pick<WireRequest["options"], "prompt" | "tools">>;
  unused: NodeJS.Timeout;
}

const openPort = portsTo("modelWorker");
let current: Line | undefined;
let lastId = 0;

function openLine(): Line {
  const port = openPort();
  const listeners: Line["listeners"] = new Map();
  const leave = () => {
    if (current?.port === port) current = undefined;
    port.close();
  };
  port.on("message", ([id, news]: [number, AnswerNews]) => listeners.get(id)?.(news));
  port.once("close", () => {
    leave();
    for (const hear of listeners.values()) hear(BROKEN_OFF);
  });
  const unused = setTimeout(() => listeners.size === 0 && leave(), NEXT_ROUND_MS).unref();
  return { port, listeners, last: { prompt: [], tools: [] }, unused };
}

/** Starts the thread early, so that it's ready for a chat's first request. */
export function expectModelCall(): void {
  current ??= openLine();
}

/** Runs `streamAnswer` in a worker thread, since loading the AI SDK's packages would block the host. */
export async function* answerFromThread(
  request: WireRequest,
  signal: AbortSignal,
): AsyncGenerator<ModelPart> {
  signal.throwIfAborted();
  current ??= openLine();
  const line = current;
  const id = ++lastId;
  const send = (order: ModelOrder) => line.port.postMessage(order);
  const heard: AnswerNews[] = [];
  let wake = () => {};
  let isOver = false;
  const hear = (news: AnswerNews) => {
    heard.push(news);
    wake();
  };
  const abort = () => {
    send({ id, isAborted: true });
    hear(BROKEN_OFF);
  };
  line.listeners.set(id, hear);
  signal.addEventListener("abort", abort);
  try {
    const { prompt, tools = [], ...options } = request.options;
    send({
      id,
      request: { ...request, options: { ...options, prompt: [] } },
      prompt: changeOf(line.last.prompt, prompt),
      tools: changeOf(line.last.tools, tools),
    });
    line.last = { prompt, tools };
    while (!isOver) {
      if (heard.length === 0)
        await new Promise<void>((resolve) => {
          wake = resolve;
        });
      const news = heard.shift() as AnswerNews;
      isOver = "failure" in news || news.part.type === "finish";
      if ("failure" in news) throw new ModelCallError(news.failure.message, news.failure.details);
      yield news.part;
    }
  } finally {
    if (!isOver) send({ id, isAborted: true });
    signal.removeEventListener("abort", abort);
    line.listeners.delete(id);
    line.unused.refresh();
  }
}
