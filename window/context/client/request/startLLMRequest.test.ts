// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { LLMResponseEvent } from "../../../../contract";
import { createFakeTransport } from "../../../bridge/fakeTransport";
import { connectContext } from "../../needs";
import { testPreset } from "../../testing/answerModel";
import { openFakeHost } from "../../testing/openFakeHost";
import { extractFilePathsFromText } from "./filePathsInText";
import { startLLMRequest } from "./startLLMRequest";
import type { LLMRequestOptions } from "./types";

const preset = testPreset();

let host: ReturnType<typeof openFakeHost>;
beforeEach(() => {
  // With fake timers the tests pass the 100 ms of a batch and the 3 s after a stop without really
  // waiting.
  vi.useFakeTimers();
  host = openFakeHost(createFakeTransport());
});
afterEach(() => vi.useRealTimers());

/**
 * Starts a request with the id r and sets the text handler only once it has started. The log takes
 * tool event types and pieces of text in the order they arrive, so that a test can tell which came
 * first. The send and say functions speak for the host under the same id.
 */
async function start(options: Partial<LLMRequestOptions> = {}) {
  const log: unknown[] = [];
  const handle = await startLLMRequest({
    modelPreset: preset,
    messages: [{ role: "user", content: "Hi" }],
    requestId: "r",
    onToolEvent: ({ type }) => log.push(type),
    ...options,
  });
  handle.onDelta((deltas) => log.push(...deltas.map(({ type, text }) => `${type}: ${text}`)));
  const send = (event: Omit<LLMResponseEvent, "id">) => host.emit("llm:response", { id: "r", ...event });
  const say = (text: string, type: "content" | "reasoning" = "content") => send({ delta: { type, text } });
  return { handle, log, send, say };
}

it("joins text for 100 ms, but never lets a tool event overtake it", async () => {
  const { handle, log, send, say } = await start();
  say("a");
  say("b");
  say("c");
  say("hm", "reasoning");
  say("d");
  // The first piece is passed on at once, because nothing was handed over before it. The others
  // wait for the timer.
  expect(log).toEqual(["content: a"]);
  await vi.advanceTimersByTimeAsync(100);
  // Neighbouring pieces of one type are joined, b and c into bc, while the reasoning in between
  // keeps d apart.
  expect(log.splice(0)).toEqual(["content: a", "content: bc", "reasoning: hm", "content: d"]);
  say("e");
  // The tool fields push out the waiting e, although its 100 ms aren't over. The placeholder
  // result is dropped, but the call is told.
  send({ toolResult: { name: "Read", isPlaceholder: true }, toolCall: { name: "Read" } });
  expect(log).toEqual(["content: e", "call"]);
  // An event with another id mustn't reach this request, so x is missing from the text below.
  host.emit("llm:response", { id: "another", delta: { type: "content", text: "x" } });
  send({ done: true, usage: { cost: 2 } });
  expect(await handle.response()).toEqual({ text: "abcde", reasoning: "hm", cost: 2 });
});

it("sends a prompt's instructions as the system message", async () => {
  // The explicit undefined overrides the default messages of the start function, so that the
  // prompt is used.
  await start({ messages: undefined, prompt: " Be brief. <context> Why? ", chatId: "c" });
  const [[payload]] = host.callsOf("llm:request") as [[Record<string, unknown>]];
  expect(payload).toMatchObject({
    id: "r",
    chatId: "c",
    messages: [
      { role: "system", content: "Be brief." },
      { role: "user", content: "Why?" },
    ],
    subagentModelMode: "helper",
  });
  expect(payload).not.toHaveProperty("abortSignal");
});

it("hands an error over once, also to a handler that comes later", async () => {
  const { handle, send, say } = await start();
  say("half");
  send({ error: "Error 500 broken", done: true });
  // The request has already ended with the first error, so this one must neither replace it nor
  // reach the handler.
  send({ error: "again" });
  await vi.advanceTimersByTimeAsync(0);
  const errors = vi.fn();
  handle.onError(errors);
  expect(errors.mock.calls).toEqual([["Error 500 broken"]]);
  expect(await handle.response()).toMatchObject({ text: "half" });
});

it("ends a request although its error handler fails", async () => {
  const { handle, send } = await start();
  handle.onError(() => {
    throw new Error("no");
  });
  send({ error: "Error 500 broken" });
  expect(await handle.response()).toMatchObject({ text: "" });
});

it("ends a stopped request with what had come, also when the host stays silent", async () => {
  const { handle, log, say } = await start();
  const errors = vi.fn();
  handle.onError(errors);
  say("kept");
  handle.stopHandler();
  say("dropped");
  expect(host.callsOf("llm:abort")).toEqual([["r"]]);
  // The host never answers the abort, so the response has to be there once this time has passed.
  await vi.advanceTimersByTimeAsync(3000);
  expect(await handle.response()).toMatchObject({ text: "kept" });
  // A stop through the handle isn't reported as an error, unlike the aborted signals in the next
  // test.
  expect(errors).not.toHaveBeenCalled();
  expect(log).toEqual(["content: kept"]);
});

it("doesn't send what was stopped before, and stops what is being sent", async () => {
  // The signal is aborted before the start, so nothing is sent, but the error is kept for the
  // handler set afterwards.
  const early = await start({ abortSignal: AbortSignal.abort() });
  const errors = vi.fn();
  early.handle.onError(errors);
  await early.handle.response();
  expect(errors.mock.calls).toEqual([[{ code: "ABORTED" }]]);
  expect(host.callsOf("llm:request")).toEqual([]);

  const stop = new AbortController();
  // Aborts while the host is taking the request, before the caller has a handle.
  host.answer("llm:request", () => stop.abort());
  const late = await start({ abortSignal: stop.signal });
  expect(host.callsOf("llm:abort")).toEqual([["r"]]);
  late.handle.onError(errors);
  await vi.advanceTimersByTimeAsync(3000);
  // Both requests share this mock, so two calls mean one error for each.
  expect(errors).toHaveBeenCalledTimes(2);
});

it("fails with the host's refusal, or with that of the local engine", async () => {
  host.answer("llm:request", () => {
    throw new Error("no");
  });
  await expect(start()).rejects.toThrow(/no$/);
  const prepareLocalEngine = () => {
    throw new Error("[local-engine-down] stopped");
  };
  connectContext.some({ prepareLocalEngine });
  await expect(start()).rejects.toThrow("[local-engine-down]");
  connectContext.some({ prepareLocalEngine: () => {} });
  // This case and the next are refused before a stream is created.
  await expect(start({ modelPreset: null })).rejects.toThrow("Model preset is null");
  await expect(start({ messages: undefined })).rejects.toThrow("Either prompt or messages must be provided");
  // A failed start mustn't leave a timer running.
  expect(vi.getTimerCount()).toBe(0);
});

it("finds the files that an answer lists", () => {
  // Only list items with a plain or backquoted path count. The name in angle brackets is neither,
  // src/d.ts has no list mark, and the lone dash mustn't claim src/e.ts from the next line. The
  // repeated src/a.ts is given once.
  const text = "Look:\n- src/a.ts, then\n 2. `my docs/b.md`\n* <c.ts>\n- src/a.ts\nsrc/d.ts\n-\nsrc/e.ts";
  expect(extractFilePathsFromText(text)).toEqual(["src/a.ts", "my docs/b.md"]);
});
