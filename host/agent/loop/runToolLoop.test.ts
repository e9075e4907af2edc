/*
 * Drives the tool loop with scripted model answers and checks what it emits, what it sends back to
 * the model and how its promise settles. `play` is the centre: it takes one script from the front
 * of its list for each request and returns the pending end together with the recorded requests,
 * events, abort controller and steering. Tests with long waits switch to fake timers before they
 * call it, then move the clock before they await the end. Call ids come from one counter shared by
 * the whole file, so expectations read that counter instead of fixing a number.
 */
import { existsSync, mkdtempSync, rmdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import {
  ANSWER_CUT,
  ANSWER_MISSING,
  GETS_NOWHERE,
  type ModelPreset,
  PermissionMode,
} from "../../../contract";
import { type CallModel, type ModelCall, ModelCallError, type ModelPart } from "../../models/modelCall";
import type { Actor } from "../actor";
import type { Consent } from "../permissions/consent";
import { type Tool, ToolError } from "../tools/tool";
import { createToolTable } from "../tools/toolTable";
import type { LoopEvent } from "./events";
import { runToolLoop, type ToolLoop } from "./runToolLoop";
import { Steering } from "./steering";

/**
 * One round of the model. Parts are yielded in order, an error is thrown where it stands, and
 * "wait" keeps the stream silent until the request's signal aborts, then ends it without a finish
 * part.
 */
type Script = (ModelPart | ModelCallError | "wait")[];

const text = (text: string): ModelPart => ({ type: "text", text });
const finish = (reason = "stop", inputTokens = 100, outputTokens = 10): ModelPart => ({
  type: "finish",
  reason,
  usage: { inputTokens, outputTokens, cachedInputTokens: 40 },
});
/**
 * It isn't reset between tests, so `call${lastId}` names the newest call only as long as no other
 * call has been built since.
 */
let lastId = 0;
/**
 * Builds the three parts that stream one call, to be spread into a script. A null input stands for
 * arguments that couldn't be read. Slices give unfinished calls: `slice(0, 1)` has only begun, and
 * `slice(0, 2)` has its arguments but lacks the closing "tool-call" part.
 */
const call = (name: string, input: Record<string, unknown> | null = {}): ModelPart[] => {
  const id = `call${++lastId}`;
  return [
    { type: "tool-start", id, name },
    { type: "tool-arguments", id, text: JSON.stringify(input) },
    { type: "tool-call", id, name, input },
  ];
};

const tool = (name: string, run: Tool["prepare"], more: Partial<Tool> = {}): Tool => ({
  name,
  description: name,
  parameters: { type: "object", properties: {} },
  prepare: run,
  ...more,
});
const echo = tool("Echo", ({ say }) => ({ run: () => ({ raw: say }) }));

/**
 * Holds just the members these tests need, hence the cast. `isProjectThere` looks at the disk each
 * time it's called, so a folder that is removed in the middle of a run is noticed.
 */
const actorIn = (projectDir: string) =>
  ({
    chatId: "c",
    project: { folder: projectDir },
    mode: () => 4,
    paths: { isProjectThere: () => existsSync(projectDir), resolve: () => projectDir },
  }) as unknown as Actor;

/** Runs the loop with a prepared answer for each round, and records the requests and events. */
function play(scripts: Script[], more: Partial<ToolLoop> = {}) {
  // One entry per request, so its length is also the number of rounds that were asked for.
  const asked: ModelCall["messages"][] = [];
  const events: LoopEvent[] = [];
  const abort = new AbortController();
  const steering = new Steering();
  const callModel: CallModel = async function* ({ messages, signal }) {
    // Copied, so that an entry keeps the list as it was at that request even if the array grows
    // later.
    asked.push([...messages]);
    // `shift` empties the caller's array, so two runs can't share one list of scripts. When the
    // list is used up, a stock answer without calls lets the run end by itself.
    for (const part of scripts.shift() ?? [text("(end of the script)"), finish()]) {
      if (part instanceof ModelCallError) throw part;
      if (part === "wait")
        return void (await new Promise((resolve) => signal.addEventListener("abort", resolve)));
      yield part;
    }
  };
  const consent: Consent = { decide: async () => ({ kind: "run" }), keepGrants: async () => {} };
  const preset = {
    provider_id: "p",
    model_id: "m",
    model: "m",
    apiEndpoint: "https://x.example",
  } as ModelPreset;
  // The loop starts here and isn't awaited, so a test can abort, steer or move the clock while it
  // runs. `more` is spread last and therefore replaces any default above it.
  const end = runToolLoop({
    callModel,
    preset,
    messages: [{ role: "user", content: "Go" }],
    actor: actorIn("/tmp"),
    consent,
    hooks: { run: async () => "" },
    tools: async () => [echo],
    steering,
    signal: abort.signal,
    emit: (event) => events.push(event),
    warmUp: () => {},
    ...more,
  });
  return { end, asked, events, abort, steering };
}

/**
 * Takes the first key as the event's kind. An event may carry further keys, as
 * `appliedInjectionIds` next to `userInjectionApplied`, so the kind has to be the key that was set
 * first.
 */
const kinds = (events: LoopEvent[]) => events.map((event) => Object.keys(event)[0]);

it("runs tools round by round, tells everything in order and adds up the usage", async () => {
  const { end, asked, events } = play([
    [text("I'll "), text("look."), ...call("Echo", { say: "hi" }), finish("tool-calls")],
    [text("Done."), finish("stop", 150, 5)],
  ]);
  const { usage } = await end;
  expect(kinds(events)).toEqual([
    "delta",
    "delta",
    "toolCallStart",
    "toolCallArgUpdate",
    "toolCall",
    "toolResult",
    "usageUpdate",
    "delta",
    "usageUpdate",
  ]);
  const toolCallId = `call${lastId}`;
  expect(events[3].toolCallArgUpdate).toEqual({ toolCallId, argName: "say", argValue: "hi" });
  expect(events[4].toolCall).toEqual({
    toolCallId,
    answerId: toolCallId,
    name: "Echo",
    args: { say: "hi" },
    meta: { call_id: toolCallId },
  });
  expect(events[5].toolResult).toEqual({ toolCallId, raw: "hi" });
  // `slice(1)` skips the opening "Go". The two text deltas have become one block, and the call's
  // id ties the result to it.
  expect(asked[1].slice(1)).toEqual([
    {
      role: "assistant",
      content: [
        { type: "text", text: "I'll look." },
        { type: "tool_use", id: toolCallId, name: "Echo", input: { say: "hi" } },
      ],
    },
    { role: "user", content: [{ type: "tool_result", tool_use_id: toolCallId, content: "hi" }] },
  ]);
  // Sums over both rounds: 100 + 150 prompt tokens and 10 + 5 completion tokens. Each round
  // reports 40 cached tokens, so the hit rate is 80 of 250, or 32 percent. The `last_round` fields
  // hold the second round alone.
  expect(usage).toMatchObject({
    prompt_tokens: 250,
    completion_tokens: 15,
    finish_reason: "stop",
    last_round_prompt_tokens: 150,
    last_round_completion_tokens: 5,
    cacheMetrics: { cacheHitRate: 32 },
  });
});

// A `ToolError` reaches the model in its own words, while any other error gets the tool's name in
// front, as in "Crash failed: oops". None of the four ends the run.
it.each([
  ["an unknown tool", call("Nope"), /no tool "Nope".*Echo/],
  ["broken arguments", call("Echo", null), /JSON/],
  ["a tool that fails", call("Bad"), /^it broke$/],
  ["a tool that crashes", call("Crash"), /Crash failed: oops/],
])("answers %s with an error and goes on", async (_, parts, message) => {
  const fail = (error: Error) => () => ({
    run: () => {
      throw error;
    },
  });
  const tools = [echo, tool("Bad", fail(new ToolError("it broke"))), tool("Crash", fail(new Error("oops")))];
  const { end, events, asked } = play(
    [
      [...parts, finish("tool-calls")],
      [text("I see."), finish()],
    ],
    { tools: async () => tools },
  );
  expect((await end).text).toBe("I see.");
  // Even a call of an unknown tool or with unreadable arguments is announced once, so that its
  // error result has a call to belong to.
  expect(events.filter(({ toolCall }) => toolCall)).toHaveLength(1);
  expect(events.find(({ toolResult }) => toolResult)?.toolResult?.error).toMatch(message);
  expect(asked[1].at(-1)?.content).toMatchObject([{ type: "tool_result", is_error: true }]);
});

it("runs neighbours that only read side by side, and others one after another", async () => {
  const log: string[] = [];
  const slow = (name: string, readsOnly: boolean) =>
    tool(
      name,
      () => ({
        run: async () => {
          log.push(`${name} begins`);
          await new Promise((resolve) => setTimeout(resolve, 5));
          log.push(`${name} ends`);
          return { raw: name };
        },
      }),
      { readsOnly },
    );
  const tools = [slow("A", true), slow("B", true), slow("C", false)];
  await play([[...call("A"), ...call("B"), ...call("C"), finish("tool-calls")]], { tools: async () => tools })
    .end;
  // A and B both begin before either ends, because they only read. C has to wait for both. The two
  // equal timers fire in the order they were set, which makes the log predictable.
  expect(log).toEqual(["A begins", "B begins", "A ends", "B ends", "C begins", "C ends"]);
});

it("waits out a rate limit, and repeats a request in passing trouble", async () => {
  // This test runs on the real clock, so the errors ask for waits of a few milliseconds only.
  const limited = new ModelCallError("slow down", { status: 429, retryAfterMs: 20 });
  const broken = new ModelCallError("it broke", { status: 500, retryAfterMs: 10 });
  const loading = new ModelCallError("Loading model", { status: 503, retryAfterMs: 10 });
  // Tries after rate limits and after other errors are counted separately.
  const good = play([
    [limited],
    [limited],
    [limited],
    [...call("Echo"), broken],
    [loading],
    [text("Hello"), finish()],
  ]);
  await good.end;
  // The Echo call was complete when its answer broke, yet it's discarded and not run: no
  // "toolResult" appears in the list. The filter leaves out countdowns, usage and argument
  // updates, which don't matter here.
  expect(kinds(good.events).filter((kind) => !/Countdown|usage|ArgUpdate/.test(kind))).toEqual([
    "rateLimitWait",
    "rateLimitWait",
    "rateLimitWait",
    "toolCallStart",
    "toolCallDiscard",
    "transientRetry",
    "transientRetry",
    "delta",
  ]);
  // An empty array as the fallback makes `flatMap` drop the events that lack the field. Later
  // tests use the same pattern.
  expect(good.events.flatMap(({ transientRetry }) => transientRetry?.kind ?? [])).toEqual([
    "serverError",
    "loading",
  ]);
});

const lost = new ModelCallError("the pipe closed", { connectionLost: true });
// The first column names the case, and all the others together are the parts that break the answer
// off. The first row even completes a call of Echo before the connection is lost.
it.each<[string, ...Script]>([
  ["a lost connection", ...call("Echo", { say: "a" }), lost],
  ["an error of the provider", new ModelCallError("[api_error] busy", { passing: "serverError" })],
  ["an odd end", finish("insufficient_system_resource")],
])("goes on with an answer that was broken off by %s", async (_, ...broken) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Round one leaves text and a call that has only begun, round two breaks off without any text,
  // and round three goes on. The third request must therefore still hold just "Half a ", with no
  // trace of the calls from the broken rounds.
  const { end, asked, events } = play([
    [text("Half a "), ...call("Echo").slice(0, 1), ...broken],
    broken,
    [text("sentence."), ...call("Echo", { say: "b" }), finish("tool-calls")],
    [text("Done."), finish()],
  ]);
  // Moves past the waits before both repeats. In the first two rows only the last two rounds
  // report usage, 2 × 100 prompt tokens, so a total above 200 shows that the broken rounds were
  // counted as well.
  await vi.advanceTimersByTimeAsync(3000);
  // What the provider doesn't count is estimated.
  expect((await end).usage).toMatchObject({ prompt_tokens: expect.toSatisfy((tokens) => tokens > 200) });
  expect(events.flatMap(({ delta }) => delta?.text ?? []).join("")).toBe("Half a sentence.Done.");
  // Only the call of the answer that came through whole was run. The one with "a" belonged to
  // broken rounds.
  expect(events.flatMap(({ toolResult }) => toolResult?.raw ?? [])).toEqual(["b"]);
  expect(asked[2].slice(1)).toMatchObject([
    { role: "assistant", content: [{ type: "text", text: "Half a " }] },
    { role: "user", content: expect.stringContaining("Go on exactly where it stopped") },
  ]);
});

it("answers what was said before and after a thought in paragraphs of their own", async () => {
  const thought: ModelPart = { type: "reasoning", text: "Is that all?" };
  // Texts that follow each other directly are joined as they are; a thought between two texts
  // becomes a blank line. The thought at the very start adds nothing.
  const { end } = play([[thought, text("They are "), text("in the barn."), thought, text("Yes."), finish()]]);
  expect((await end).text).toBe("They are in the barn.\n\nYes.");
});

it("keeps an answer that broke off when all was said", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Two empty rounds in a row fail a run that has no text yet, as a later test shows. After a
  // broken answer they don't: the text is kept, and the fourth round still adds to it.
  const { end } = play([
    [text("All is well."), lost],
    [finish()],
    [finish()],
    [text(" That's all."), finish()],
  ]);
  await vi.advanceTimersByTimeAsync(3000);
  expect((await end).text).toBe("All is well. That's all.");
});

it("gives up after a minute of broken answers, and at once when it's stopped", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // A function, because each run uses up its own scripts.
  const broken = () => play(Array.from({ length: 9 }, () => [text("Half"), lost]));
  const [left, stopped] = [broken(), broken()];
  // Handles the rejection before the clock moves. Otherwise the promise would reject while nobody
  // listens, and the test run would report an unhandled rejection.
  const end = Promise.allSettled([left.end]);
  await vi.advanceTimersByTimeAsync(5000);
  stopped.abort.abort();
  // Three requests fit into the first five seconds, each adding "Half". A stop resolves the run
  // with the text so far instead of rejecting it.
  expect((await stopped.end).text).toBe("HalfHalfHalf");
  await vi.advanceTimersByTimeAsync(58_000);
  // The window recognises a lost connection by the words in brackets.
  expect(await end).toMatchObject([{ reason: { message: "the pipe closed (premature close)" } }]);
  // Nine scripts were prepared, so it was the time limit that ended the run and not the end of the
  // list.
  expect(left.asked).toHaveLength(7);
});

// The last column counts all requests, the first one included. An unclear refusal gets two
// repeats, a limit gets seven.
it.each([
  ["of no known kind", { passing: "serverError", isUnclear: true } as const, 3],
  ["for a limit", { status: 429 }, 8],
])("asks only so often for an answer that is broken off by a refusal %s", async (_, details, most) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const refused = new ModelCallError("No", details);
  const { end, asked } = play(Array.from({ length: 20 }, () => [text("Half"), refused]));
  // The expectation is attached before the clock moves, so that the rejection finds a handler.
  // Twenty scripts are more than either case may use.
  const ended = expect(end).rejects.toThrow("No");
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  await ended;
  expect(asked).toHaveLength(most);
});

it("waits a minute for the network, but not for a server that nobody has reached yet", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const failures = (code: string, count = 9) =>
    Array.from({ length: count }, () => [new ModelCallError(`${code} x.example`, { connectionLost: true })]);
  // No other test uses this address, so no answer has come from it when the mistyped runs give up.
  const preset = { model: "m", apiEndpoint: "https://new.example" } as ModelPreset;
  const mistyped = ["ENOTFOUND", "EHOSTUNREACH"].map((code) => play(failures(code), { preset }));
  const offline = play(failures("EAI_AGAIN"), { preset });
  // Nobody is there to correct a setting, so even a refused connection to a server never reached
  // before is waited out: six failures, then the stock answer.
  const unattended = play(failures("ECONNREFUSED", 6), { preset, isUnattended: true });
  // The first round is answered, so the server is known to exist. The same code that ends a
  // mistyped run at once is then taken for a network that is away for a while.
  const woken = play([[...call("Echo"), finish("tool-calls")], ...failures("ENOTFOUND", 6)]);
  const ends = Promise.allSettled([
    woken.end,
    unattended.end,
    offline.end,
    ...mistyped.map(({ end }) => end),
  ]);
  await vi.advanceTimersByTimeAsync(63_000);
  // The window recognises a failed connection by these codes.
  expect(await ends).toMatchObject([
    { value: { text: "(end of the script)" } },
    { value: { text: "(end of the script)" } },
    { reason: { message: "EAI_AGAIN x.example" } },
    { reason: { message: "ENOTFOUND x.example" } },
    { reason: { message: "EHOSTUNREACH x.example" } },
  ]);
  // The offline run keeps trying for about a minute, seven requests in all. A mistyped address
  // gets a single repeat.
  expect([offline, ...mistyped].map(({ asked }) => asked.length)).toEqual([7, 2, 2]);
  // Each sign of life takes the notice off the screen.
  expect(kinds(offline.events).join(" ")).toMatch(/^(transientRetry ?|delta transientRetry ?)+$/);
});

// There is only one script, so a repeated request would get the stock answer and end well. That
// the run rejects shows that these errors aren't retried, even after some text. The status is put
// in front only where there is one.
it.each([
  [new ModelCallError("Invalid key", { status: 401 }), "Error 401 Invalid key"],
  [new ModelCallError("[api_error] it broke"), "[api_error] it broke"],
])("fails with the provider's words: %s", async (error, message) => {
  const { end } = play([[text("x"), error]]);
  await expect(end).rejects.toThrow(message);
});

// Each row is a list of arguments that holds one array, hence the extra brackets. Text that came
// before the filter doesn't save the answer.
it.each([[[]], [[text("Half a sen")]]])("fails when a filter ends the answer: %j", async (said) => {
  await expect(play([[...said, finish("content-filter")]]).end).rejects.toThrow("declined to answer");
});

// An unfamiliar finish reason such as "eos" counts as a normal end. "sensitive" fails the run, and
// the error names the reason.
it("takes a provider's own word for the end, unless it says that the model declined", async () => {
  expect((await play([[text("Whole."), finish("eos")]]).end).text).toBe("Whole.");
  await expect(play([[text("Half a sen"), finish("sensitive")]]).end).rejects.toThrow("sensitive");
});

// One empty answer is asked for again; a second one in a row is an error.
it("asks again when an answer is empty, and then says so", async () => {
  await expect(play([[finish()], [finish()]]).end).rejects.toThrow("Provider round produced no output");
  const { end, asked } = play([[finish()], [text("Now."), finish()]]);
  expect((await end).text).toBe("Now.");
  expect(asked).toHaveLength(2);
});

it("runs the finished calls of a cut answer, and tells the model that the half-written one was too long", async () => {
  // Round one has a finished call and one without readable arguments; round two is cut before its
  // call is closed. That makes one result and two discards, and both following requests end with
  // the notice about the length.
  const { end, events, asked } = play([
    [...call("Echo", { say: "a" }), ...call("Echo", null), finish("length")],
    [text("Now the rest."), ...call("Echo", null).slice(0, 2), finish("length")],
    [text("In parts, then."), finish()],
  ]);
  expect((await end).text).toBe("In parts, then.");
  expect(events.filter(({ toolCallDiscard }) => toolCallDiscard)).toHaveLength(2);
  expect(events.filter(({ toolResult }) => toolResult)).toHaveLength(1);
  for (const messages of asked.slice(1))
    expect(JSON.stringify(messages.at(-1))).toContain("in the middle of a call of Echo");

  // No call is ever finished here, so nothing moves on, and the run is given up after four
  // requests.
  const tooLong = () => [text("Once more."), ...call("Echo", null), finish("length")];
  const stuck = play(Array.from({ length: 20 }, tooLong));
  await expect(stuck.end).rejects.toThrow(GETS_NOWHERE);
  expect(stuck.asked).toHaveLength(4);

  // The same cut, but one finished call in each round counts as progress, so twenty such rounds
  // are allowed.
  const round = () => [...call("Echo", { say: "a" }), ...call("Echo", null), finish("length")];
  const busy = play([...Array.from({ length: 20 }, round), [text("Done."), finish()]]);
  expect((await busy.end).text).toBe("Done.");
});

describe("a call that was written as text", () => {
  // The marker is split between two text parts, so it has to be recognised across the border of
  // two deltas.
  const corrupted = (): ModelPart[] => [text("Now I read it. ]<]mini"), text("max[>[</invoke>"), finish()];

  // `kept` is what the next request tells the model it said, and `hidden` is what is taken back
  // from the screen. Readable markup is in both; a corrupted marker is hidden and also left out of
  // the request.
  it.each([
    [
      "a whole one, which the model can read again",
      [text("I look. <tool_call>{}</tool_"), text("call>\n<tool_call>{}</tool_call>\n"), finish()],
      "I look. <tool_call>{}</tool_call>\n<tool_call>{}</tool_call>\n",
      "<tool_call>{}</tool_call>\n<tool_call>{}</tool_call>\n",
    ],
    ["a corrupted one", corrupted(), "Now I read it. ", "]<]minimax[>[</invoke>"],
  ])("isn't shown, and is asked for anew: %s", async (_, script, kept, hidden) => {
    const { end, events, asked } = play([
      script,
      [...call("Echo"), finish("tool-calls")],
      [text("Done."), finish()],
    ]);
    expect((await end).text).toBe("Done.");
    expect(asked[1].slice(1)).toEqual([
      { role: "assistant", content: [{ type: "text", text: kept }] },
      { role: "user", content: expect.stringContaining("nothing was executed") },
    ]);
    expect(events.flatMap(({ textTakenBack = [] }) => textTakenBack)).toEqual([hidden]);
  });

  // The last column counts requests: the first answer and three corrections, or the first answer
  // alone when the variable turns corrections off. Spaces and capitals in its value don't matter.
  it.each([
    ["no correction mends", "", 4],
    ["the user wants no correction of", " TRUE ", 1],
  ])("fails when %s it", async (_, isOff, rounds) => {
    vi.stubEnv("VANTRE_DISABLE_MINIMAX_AUTOCONTINUE", isOff);
    onTestFinished(() => void vi.unstubAllEnvs());
    const { end, asked } = play(Array.from({ length: 9 }, corrupted));
    await expect(end).rejects.toThrow(ANSWER_MISSING);
    expect(asked).toHaveLength(rounds);
  });
});

it("tells of a model that is silent for long, and gives it up in the end", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { end, events, asked } = play([["wait"], [text("Half"), "wait"]]);
  // Attached early, since the rejection comes while the clock is being moved.
  const failure = expect(end).rejects.toThrow("no output for 10 minutes");
  await vi.advanceTimersByTimeAsync(61_000);
  // After a minute of silence there is one notice and nothing else. The 20 minutes that follow
  // cover both silent rounds at 10 minutes each, the second of which had already said "Half".
  expect(events).toEqual([{ transientRetry: expect.objectContaining({ kind: "silent", attempt: 1 }) }]);
  await vi.advanceTimersByTimeAsync(20 * 60_000);
  await failure;
  expect(asked).toHaveLength(2);
});

describe("an answer that was cut at the output limit", () => {
  const thinks = (): ModelPart[] => [{ type: "reasoning", text: "Hmm" }, finish("length")];
  const cut = () => [
    [text("Half a sen"), finish("length")],
    [text("tence."), finish()],
  ];

  it("goes on, unless the asker wants it as it is", async () => {
    // Without `finishesAnswers` the cut text is the result, and the second script isn't used.
    expect((await play(cut()).end).text).toBe("Half a sen");
    const { end, events } = play(cut(), { finishesAnswers: true });
    expect((await end).text).toBe("Half a sentence.");
    expect(kinds(events).filter((kind) => kind !== "usageUpdate")).toEqual(["delta", "textGoesOn", "delta"]);
    const look = () => [text("I'll look."), ...call("Echo"), finish("tool-calls")];
    const busy = Array.from({ length: 12 }, () => [thinks(), look()]).flat();
    const report = play([...busy, thinks(), ...cut()], { finishesAnswers: true });
    expect((await report.end).text).toBe("Half a sentence.");
  });

  // The last column counts requests. Thoughts without an answer get three tries, a text that
  // repeats itself 400 times fails at once, and an answer that keeps growing may be continued 100
  // times.
  it.each<[string, Script, number]>([
    ["never gets from its thoughts to an answer", thinks(), 3],
    [
      "goes round in circles",
      [text("And so it goes on, as I said before. ".repeat(400)), finish("length")],
      1,
    ],
    ["has no end", [text("More. "), finish("length")], 101],
  ])("fails when it %s", async (_, script, rounds) => {
    const { end, asked } = play(
      Array.from({ length: 200 }, () => script),
      { finishesAnswers: true },
    );
    await expect(end).rejects.toThrow(ANSWER_CUT);
    expect(asked).toHaveLength(rounds);
  });

  it("gets more room when the prompt had left it none", async () => {
    const preset = { model: "m", apiEndpoint: "https://x.example", max_tokens: 5000 } as ModelPreset;
    const read = tool("Read", () => ({ run: () => ({ raw: "A long line.\n".repeat(1000) }) }));
    const { end, asked } = play(
      [
        [...call("Read", { file_path: "a.txt" }), finish("tool-calls")],
        [text("It says"), finish("length", 4990, 10)],
        [text(" little."), finish()],
      ],
      { preset, tools: async () => [read], finishesAnswers: true },
    );
    expect((await end).text).toBe("It says little.");
    // The cut round used 4990 + 10 tokens, all of the preset's 5000, so the prompt and not the
    // answer was too long. The next request must shrink to under half, which it can't do with the
    // 13,000 characters from Read still in it.
    const sizes = asked.map((messages) => JSON.stringify(messages).length);
    expect(sizes[2]).toBeLessThan(sizes[1] / 2);
  });
});

it("runs no call that was allowed only after its project's folder had gone", async () => {
  const projectDir = mkdtempSync(join(tmpdir(), "loop-"));
  const consent: Consent = {
    // Removes the folder while the decision is pending, so a check made before asking would still
    // have found it. The loop has to look again after the consent.
    decide: async () => {
      rmdirSync(projectDir);
      return { kind: "run" };
    },
    keepGrants: async () => {},
  };
  const asks = tool("Echo", () => ({ consent: { type: "directory" } as never, run: () => ({ raw: "ran" }) }));
  const { end, events } = play([[...call("Echo"), finish("tool-calls")]], {
    actor: actorIn(projectDir),
    consent,
    tools: async () => [asks],
  });
  await end;
  expect(events.find(({ toolResult }) => toolResult)?.toolResult?.error).toContain(`${projectDir} is gone`);
});

/**
 * Never finishes by itself. It rejects with the signal's reason once it's aborted, so a test can
 * break off a tool that is surely still running.
 */
const hang = tool("Hang", (_, { signal }) => ({
  run: () => new Promise((_resolve, reject) => signal.addEventListener("abort", () => reject(signal.reason))),
}));

it("lets a message of the user in between two rounds, or at once by breaking off a tool", async () => {
  const blocks = [{ type: "text" as const, text: "Stop that" }];
  const late = play([["wait"]]);
  // Waits for the request, so that the message meets an answer that is already under way.
  await vi.waitFor(() => expect(late.asked).toHaveLength(1));
  late.steering.add({ id: "i1", blocks });
  late.steering.deliverNow();
  await late.end;
  expect(late.asked[1].at(-1)).toMatchObject({ role: "user", content: blocks });

  const { end, events, steering, asked } = play(
    [
      [text("I'll wait."), ...call("Hang"), ...call("Echo"), finish("tool-calls")],
      [text("Stopped."), finish()],
    ],
    { tools: async () => [hang, echo] },
  );
  await vi.waitFor(() => expect(events.some(({ toolCall }) => toolCall)).toBe(true));
  steering.add({ id: "i2", blocks });
  steering.deliverNow();
  await end;
  // Hang is broken off and gets an error result, while Echo hadn't started and is discarded. The
  // user's message is applied only after the round is closed.
  expect(kinds(events).slice(-6)).toEqual([
    "toolResult",
    "toolCallDiscard",
    "usageUpdate",
    "userInjectionApplied",
    "delta",
    "usageUpdate",
  ]);
  expect(events.find(({ toolResult }) => toolResult)?.toolResult?.error).toBe("tool_cancelled_by_user");
  expect(events.find((event) => event.userInjectionApplied)?.appliedInjectionIds).toEqual(["i2"]);
  // The discarded Echo is missing from the assistant's message, so each "tool_use" has its
  // "tool_result". The user's words follow in a message of their own.
  expect(
    asked[1].slice(-3).map(({ content }) => (content as { type: string }[]).map(({ type }) => type)),
  ).toEqual([["text", "tool_use"], ["tool_result"], ["text"]]);
});

it("runs no command after a file that couldn't be written in the same answer", async () => {
  const write = tool("Write", () => {
    throw new ToolError("The file exists already.");
  });
  const bash = tool("Bash", () => ({ run: () => ({ raw: "ran" }) }));
  const { end, events } = play(
    [
      [...call("Write"), ...call("Echo", { say: "on" }), ...call("Bash"), finish("tool-calls")],
      [...call("Bash"), finish("tool-calls")],
    ],
    { tools: async () => [write, echo, bash] },
  );
  await end;
  // Write's error has neither `raw` nor `ending` and adds nothing to the list. Echo still runs
  // after it, Bash is held back in that answer, and the Bash of the next answer runs normally.
  const results = events.flatMap(({ toolResult }) => toolResult?.raw ?? toolResult?.ending ?? []);
  expect(results).toEqual(["on", "notRun", "ran"]);
});

it("ends quietly when it's stopped, with a result for every call that began", async () => {
  const { end, events, abort } = play([[...call("Hang"), ...call("Echo"), finish("tool-calls")]], {
    tools: async () => [hang, echo],
  });
  await vi.waitFor(() => expect(events.some(({ toolCall }) => toolCall)).toBe(true));
  abort.abort("stop");
  // A stop isn't an error: the promise resolves, with the 100 prompt tokens of the round that was
  // under way.
  expect((await end).usage.prompt_tokens).toBe(100);
  expect(kinds(events).slice(-3)).toEqual(["toolResult", "toolCallDiscard", "usageUpdate"]);
});

it("works out the tools anew for each round, and refuses what a rule or the mode took away", async () => {
  let mode: PermissionMode = PermissionMode.EverythingYes;
  let served: Tool[] = [];
  const changing = (name: string, change: () => void) =>
    tool(name, () => ({
      run() {
        change();
        return { raw: `${name} ran` };
      },
    }));
  const lower = changing("Lower", () => {
    mode = PermissionMode.ReadOnly;
  });
  const table = createToolTable(() => [
    changing("Connect", () => {
      served = [lower, echo];
    }),
  ]);
  table.addSource(async () => served);
  table.addRule((tools, { chatId }) => tools.filter(({ name }) => chatId !== "c" || name !== "Echo"));

  const { end, events } = play(
    ["Lower", "Connect", "Echo", "Lower", "Connect"].map((name) => [...call(name), finish("tool-calls")]),
    { tools: () => table.offer({ chatId: "c", mode: () => mode, preset: {} }) },
  );
  await end;
  const results = events.flatMap(({ toolResult }) => (toolResult ? [toolResult.raw ?? "refused"] : []));
  // Round by round: Lower isn't served yet; Connect adds Lower and Echo; the rule hides Echo from
  // chat "c"; Lower runs and switches to read-only; in that mode Connect, which isn't marked as
  // reading only, is refused.
  expect(results).toEqual(["refused", "Connect ran", "refused", "Lower ran", "refused"]);
});

it.each<[string, (round: number) => ModelPart[], boolean]>([
  ["calls tools that don't exist", (round) => call(`Nope${round}`), true],
  ["reads the same again and again", () => call("Read"), true],
  ["reads one thing after the other", (round) => call("Read", { round }), false],
  ["asks again until something is there", () => call("Echo"), false],
])("sees whether a model that %s is stuck", async (_, parts, isStuck) => {
  // Echo under another name and marked as reading only. Repeating the same read counts as being
  // stuck, while repeating Echo itself doesn't, since its answer might change.
  const read = { ...echo, name: "Read", readsOnly: true };
  const { end, asked } = play(
    Array.from({ length: 60 }, (_, round) => [...parts(round), finish("tool-calls")]),
    { tools: async () => [echo, read] },
  );
  if (isStuck) await expect(end).rejects.toThrow(GETS_NOWHERE);
  else expect((await end).calls).toBe(60);
  // A stuck run ends before 30 requests. The others make all 60 calls and one more request, which
  // gets the stock answer.
  expect(asked.length < 30).toBe(isStuck);
});

it("ends with a call that ends the run, or with the last that it may make", async () => {
  const endTurn = tool("End", () => ({ run: () => ({ raw: "", endsRun: true }) }));
  const script = (name: string) => [
    [...call(name), ...call("Echo", { say: "late" }), finish("tool-calls")],
    [...call("Echo"), finish("tool-calls")],
  ];
  const tools = async () => [endTurn, echo];
  // End stops the run in the middle of its answer: the Echo after it isn't counted.
  expect(await play(script("End"), { tools }).end).toMatchObject({ calls: 1, ranOut: false });
  // The first answer already holds two calls and reaches the limit, so the second script isn't
  // needed.
  expect(await play(script("Echo"), { tools, mostCalls: 2 }).end).toMatchObject({ calls: 2, ranOut: true });
});

it("reminds a model once of what it hasn't done", async () => {
  const report = tool("Report", () => ({ run: () => ({ raw: "" }) }), { reminder: "Report first." });
  const { end, asked } = play(
    [1, 2, 3].map((n) => [text(`Done ${n}.`), finish()]),
    {
      tools: async () => [report],
    },
  );
  // "Done 1." comes without a call of Report and draws the reminder. "Done 2." is accepted
  // although Report still hasn't been called, so the third script stays unused.
  expect((await end).text).toBe("Done 2.");
  expect(asked[1].at(-1)).toEqual({ role: "user", content: "Report first." });
});
