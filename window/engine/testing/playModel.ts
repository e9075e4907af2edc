import type { LLMRequestPayload, LLMResponseEvent, RequestUsage } from "../../../contract";
import type { FakeTransport } from "../../bridge/fakeTransport";

type Event = Omit<LLMResponseEvent, "id">;
/** What the model sends: strings are text. Without an end or an error, the request succeeds. */
type Script = (string | Event)[];

/** The last text that the model receives. */
export const lastWords = ({ messages }: LLMRequestPayload): string => {
  const content = messages.at(-1)?.content ?? "";
  return typeof content === "string"
    ? content
    : content.map((block) => (block.type === "text" ? block.text : "")).join("\n");
};

/** Answers each request of a turn with the next script, and records the requests. Titles are answered automatically. */
export function playModel(transport: FakeTransport, ...scripts: Script[]) {
  const requests: LLMRequestPayload[] = [];
  transport.answer("llm:request", (request: LLMRequestPayload) => {
    if (!request.utilityRequest) requests.push(request);
    const script = request.utilityRequest
      ? ["A title"]
      : (scripts.shift() ?? [{ error: "The script has ended." }]);
    const events = script.map(
      (part): Event => (typeof part === "string" ? { delta: { type: "content", text: part } } : part),
    );
    if (!events.some(({ done, error, contextCompacting }) => done || error || contextCompacting === false))
      events.push(ended());
    setTimeout(() => {
      for (const event of events) transport.emit("llm:response", { id: request.id, ...event });
    });
  });
  return requests;
}

export const ended = (usage: RequestUsage = {}): Event => ({
  done: true,
  usage: { prompt_tokens: 100, completion_tokens: 10, cost: 0.01, finish_reason: "stop", ...usage },
});

/** The events of a tool call with its result. */
export const called = (toolCallId: string, name = "Bash", raw = `result of ${toolCallId}`): Event[] => [
  { toolCallStart: { toolCallId, name } },
  { toolCall: { toolCallId, name, args: {} } },
  { toolResult: { toolCallId, raw } },
];
