/*
 * Simulates a model for tests. Each request on the host's channel is recorded as a question and
 * answered by the test's own function, and the reply goes back as response events with the
 * request's id.
 */
import type { LLMRequestPayload, LLMResponseEvent, ModelPreset } from "../../../contract";

interface ModelHost {
  answer(channel: string, handler: (request: LLMRequestPayload) => void): void;
  emit(channel: string, event: LLMResponseEvent): void;
}

export const testPreset = (fields: Partial<ModelPreset> = {}): ModelPreset => ({
  provider_id: "p",
  model_id: "m",
  name: "P m",
  provider: "P",
  model: "m",
  apiEndpoint: "https://p.example/v1",
  max_tokens: 100_000,
  max_completion_tokens: 10_000,
  ...fields,
});

type Answer = string | Omit<LLMResponseEvent, "id">;

/** Answers each model request with a text or an event that the test chooses. Returns the questions. */
export function answerModel(
  host: ModelHost,
  answer: (question: string, request: LLMRequestPayload) => Answer,
) {
  // The caller gets this same array before any request arrives, and it grows with each one.
  const questions: string[] = [];
  host.answer("llm:request", (request) => {
    const question = String(request.messages.at(-1)?.content);
    questions.push(question);
    const reply = answer(question, request);
    const { id } = request;
    // The events wait for a timer, so the request's handler has returned before the first of them
    // arrives.
    setTimeout(() => {
      // An event is sent alone, so the test must set `done` itself if the answer is to end. A text
      // gets its closing event below.
      if (typeof reply !== "string") return host.emit("llm:response", { id, ...reply });
      host.emit("llm:response", { id, delta: { type: "content", text: reply } });
      host.emit("llm:response", { id, done: true, usage: { finish_reason: "stop" } });
    });
  });
  return questions;
}
