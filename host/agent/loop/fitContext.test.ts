/*
 * Checks how `fitContext` brings a conversation down to the size that a model can take, and what
 * `learnWindow` makes of a provider's refusal. `shrink` runs `fitContext` with a scripted model
 * and returns the changed conversation, the emitted events and the models asked. The cases go from
 * stubs for old results, which need no model, through summaries and their fallbacks, to cutting
 * unread results and earlier requests. The lists `events` and `asked` tell which of these ways a
 * case took.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { type ContentBlock, type ModelPreset, tellsOfFullWindow, WINDOW_TOO_SMALL } from "../../../contract";
import { type CallModel, ModelCallError, type ModelMessage } from "../../models/modelCall";
import { Conversation } from "./conversation";
import type { LoopEvent } from "./events";
import { fitContext, learnWindow } from "./fitContext";
import { createUsageTotals } from "./usage";

/**
 * Leaves 8000 tokens for the prompt: a window of 10,000 less 2000 for the answer. The cases check
 * sizes against this bound.
 */
const preset = {
  model: "main",
  apiEndpoint: "https://x.example",
  max_tokens: 10_000,
  max_completion_tokens: 2000,
  input_cpm: 1,
  output_cpm: 1,
} as ModelPreset;

/**
 * The result has `size` characters in half as many lines, so 9000 gives 4500 lines. The tool's
 * name steers the case: results of `Read` can give way to stubs, those of `Edit` can't.
 */
const round = (id: string, name: string, size: number): ModelMessage[] => [
  { role: "assistant", content: [{ type: "tool_use", id, name, input: { file_path: `${id}.ts` } }] },
  { role: "user", content: [{ type: "tool_result", tool_use_id: id, content: "x\n".repeat(size / 2) }] },
];

async function shrink(
  messages: ModelMessage[],
  summary: string,
  more: {
    main?: ModelPreset;
    helper?: ModelPreset;
    /**
     * Each call that isn't silent uses up one of these, whichever model it asks, and breaks off
     * after some text. Once none is left, calls succeed.
     */
    failures?: ModelCallError[];
    /**
     * names of models that send nothing until their request is aborted
     */
    silent?: string[];
    signal?: AbortSignal;
  } = {},
) {
  const events: LoopEvent[] = [];
  const asked: string[] = [];
  let transcript = "";
  const callModel: CallModel = async function* ({ preset, messages, signal }) {
    asked.push(preset.model);
    // This stream ends without a single part, and only on an abort, so the run would hang if
    // nothing set a time limit.
    if (more.silent?.includes(preset.model))
      return await new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve()));
    transcript = String(messages.at(-1)?.content);
    const failure = more.failures?.shift();
    if (failure) yield { type: "text", text: "Half a sum" };
    if (failure) throw failure;
    yield { type: "text", text: summary };
    // A million input tokens at an `input_cpm` of 1 cost exactly 1, so the total cost tells how
    // many summaries were paid for.
    yield { type: "finish", reason: "stop", usage: { inputTokens: 1_000_000, outputTokens: 0 } };
  };
  const conversation = new Conversation(messages, 0);
  const usage = createUsageTotals(preset);
  const end = fitContext(conversation, more.main ?? preset, {
    callModel,
    helper: more.helper,
    usage,
    emit: (event) => events.push(event),
    signal: more.signal ?? new AbortController().signal,
    keepText: async (callId) => `/kept/${callId}`,
  });
  // A failure becomes the last event, so that a case can still look at everything else that the
  // run left behind.
  await end.catch((error) => events.push({ error: error.message }));
  return { conversation, events, asked, transcript, usage };
}

/**
 * The user's message here has no `isRequest`, so `requestsIn` passes over it, unlike a message
 * made by `request`.
 */
const start: ModelMessage[] = [
  { role: "system", content: "Rules" },
  { role: "user", content: "Please mend it." },
];

it("puts stubs in the place of old results, oldest first, and keeps the newest, short ones and what can't be had again", async () => {
  const { conversation, events, asked } = await shrink(
    [
      ...start,
      ...round("short", "Grep", 300),
      ...round("a", "Read", 9000),
      ...round("b", "Edit", 9000),
      ...round("c", "Read", 9000),
      ...round("d", "Read", 7000),
    ],
    "",
  );
  // The result of `d` comes after the last assistant message, so the model hasn't read it yet and
  // it's no candidate. `b` stays although it's older than `c`, since it comes from `Edit`.
  expect(events).toEqual([{ toolResultsEvicted: { toolCallIds: ["a", "c"] } }]);
  expect(conversation.messages[5].content).toMatchObject([
    { content: "[Read: a.ts — re-read before editing; not shown: 9 KB, 4,500 lines omitted]" },
  ]);
  expect(conversation.tokens).toBeLessThan(8000);
  expect(asked).toEqual([]);
});

const request = (text: string): ModelMessage => ({
  role: "user",
  content: [{ type: "text", text, isRequest: true }],
});

it("then summarises what is old, keeps what the user asked for word for word, and replaces earlier summaries", async () => {
  const rounds = (ids: string) => [...ids].flatMap((id) => round(id, "Edit", 9000));
  const first = await shrink(
    [start[0], request("Please mend it."), ...rounds("abcd")],
    "<think>Was it?</think>All was well.",
  );
  expect(first.events).toEqual([
    { contextCompacting: true },
    { contextCompacting: false },
    { contextSummarised: { text: "All was well.", toolCallId: "c" } },
  ]);
  expect(first.usage.cost).toBe(1);
  // The second run starts from the first one's result, so its input already holds a summary beside
  // the flagged request.
  const { conversation } = await shrink(
    [...first.conversation.messages, request("In French."), ...rounds("efg")],
    "<summary>\nStill well.\n</summary>",
  );
  const [system, summary, next] = conversation.messages;
  expect(system).toBe(start[0]);
  // Both requests come first as blocks of their own. The lookahead begins behind the opening tag
  // and allows just one more summary tag, the closing one. It thus fails if the old summary
  // survives or if the model's own tags aren't removed.
  expect(summary.content).toMatchObject([
    { text: "Please mend it." },
    { text: "In French." },
    {
      text: expect.stringMatching(
        /^<conversation_summary>(?!.*(?:All was well|summary>.*summary>)).*Still well\.\n<.conversation_summary>\n$/s,
      ),
    },
  ]);
  expect(next.role).toBe("assistant");
  expect(conversation.tokens).toBeLessThan(8000);
});

it("asks again for a summary that broke off, before the work so far is forgotten", async () => {
  vi.useFakeTimers();
  // Restores the real clock even if an expectation fails, so that later cases don't run on fake
  // time.
  onTestFinished(() => void vi.useRealTimers());
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const lost = new ModelCallError("lost", { connectionLost: true });
  const shrunk = shrink([start[0], request("Please mend it."), ...rounds], "All is well.", {
    failures: [lost, lost, lost],
  });
  // With the doubling in `retryDelay`, three failed tries wait 1000, 2000 and 4000 ms, together
  // 7000, so 8000 ms are enough. The run can't be awaited before this, since its timers wouldn't
  // fire.
  await vi.advanceTimersByTimeAsync(8000);
  const told = JSON.stringify((await shrunk).conversation.messages[1]);
  expect(told).toContain("All is well.");
  expect(told).not.toContain("Half a sum");
});

it.each([
  ["refuses", { status: 401 }],
  ["fails", { status: 500 }],
  ["has to wait", { status: 429, retryAfterMs: 60_000 }],
])("has the agent's own model write the summary when the helper %s", async (_what, details) => {
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const { asked, conversation } = await shrink([...start, ...rounds], "All is well.", {
    helper: { ...preset, model: "helper" },
    failures: [new ModelCallError("No", details)],
  });
  // The helper gets one try only, even after a status 500. This case runs on the real clock, so
  // waiting out the 60,000 ms of the rate limit would stall it.
  expect(asked).toEqual(["helper", "main"]);
  expect(JSON.stringify(conversation.messages[1])).toContain("All is well.");
});

it("doesn't wait long for a summary when a model is silent, and not at all when it's stopped", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const helper = { ...preset, model: "helper" };
  const shrunk = (silent: string[], signal?: AbortSignal) =>
    shrink([...start, ...rounds], "All is well.", { helper, silent, signal });
  const stop = new AbortController();
  // All three runs share the fake clock, so each step forward below moves them together.
  const [stopped, helped, alone] = [
    shrunk(["helper"], stop.signal),
    shrunk(["helper"]),
    shrunk(["helper", "main"]),
  ];
  await vi.advanceTimersByTimeAsync(1000);
  stop.abort();
  // Falling back to the main model is for a failing helper. After a stop, no further model may be
  // asked.
  expect((await stopped).asked).toEqual(["helper"]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(JSON.stringify((await helped).conversation.messages[1])).toContain("All is well.");
  // By now 181 seconds have passed, far less than the ten minutes of silence that `askModel`
  // allows, so a summary needs a shorter limit. With both models silent, the list of steps takes
  // its place.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(JSON.stringify((await alone).conversation.messages[1])).toContain("Agent calls Edit");
});

it("goes on with a list of the steps when no summary can be had", async () => {
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const { conversation } = await shrink([start[0], request("Please mend it."), ...rounds], "");
  // `JSON.stringify` escapes line breaks, so `.*` can match across the lines of the message.
  expect(JSON.stringify(conversation.messages[1])).toMatch(/Please mend it\..*Agent calls Edit/);
});

it("cuts what the model hasn't read yet to what fits, says where to go on, and keeps the news", async () => {
  const numbered = (count: number) =>
    Array.from({ length: count }, (_, index) => `${String(index + 1).padStart(6)}\tSome line of a file`).join(
      "\n",
    );
  const news = "\n\n<system-reminder>\nA task has ended.\n</system-reminder>";
  const sizes = `8\t${"x".repeat(58)}\n`.repeat(500);
  const results = [numbered(100), numbered(2000), sizes + news].map(
    (content, index): ContentBlock => ({ type: "tool_result", tool_use_id: `r${index}`, content }),
  );
  const calls = ["Read", "Read", "Bash"].map(
    (name, index): ContentBlock => ({ type: "tool_use", id: `r${index}`, name, input: {} }),
  );
  const { conversation, events } = await shrink(
    [...start, { role: "assistant", content: calls }, { role: "user", content: results }],
    "",
  );
  const [whole, cut, other] = (conversation.messages[3].content as { content: string }[]).map(
    ({ content }) => content,
  );
  expect(whole).toBe(numbered(100));
  const [, next] = /go on with offset (\d+)\.\]$/.exec(cut) ?? [];
  expect(cut.startsWith(numbered(Number(next) - 1))).toBe(true);
  expect(Number(next)).toBeGreaterThan(500);
  // The second result has used up the room, so nothing of this one is shown and reading starts at
  // offset 1. The news still follows the note, because its room was set aside beforehand.
  expect(other).toMatch(
    /The whole text is in \/kept\/r2; go on there with offset 1\.\]\n\n<system-reminder>/,
  );
  expect(other.endsWith(news)).toBe(true);
  expect(conversation.tokens).toBeLessThanOrEqual(8000);
  expect(events).toEqual([]);
});

it("cuts a text to what fits also where a sign takes more than a letter", async () => {
  // The text begins with 6000 characters of English, then come 16,000 that take more tokens each.
  // A length reckoned from the beginning alone would let too much through.
  const content = `${"All the links first\n".repeat(300)}${"然后是中文的说明，每一行都很长\n".repeat(1000)}`;
  const { conversation, events } = await shrink(
    [
      ...start,
      { role: "assistant", content: [{ type: "tool_use", id: "r", name: "Read", input: {} }] },
      { role: "user", content: [{ type: "tool_result", tool_use_id: "r", content }] },
    ],
    "",
  );
  expect(events).toEqual([]);
  expect(conversation.tokens).toBeLessThanOrEqual(8000);
  // The lower bound catches a cut that wastes much of the room.
  expect(conversation.tokens).toBeGreaterThan(5000);
});

it("summarises the beginning of a long talk too", async () => {
  const said = Array.from({ length: 8 }, (): ModelMessage[] => [
    { role: "assistant", content: "word ".repeat(2000) },
    { role: "user", content: "Go on." },
  ]);
  const { transcript } = await shrink([...start, ...said.flat()], "They talked.");
  expect(transcript).toContain("Please mend it.");
  // The assistant's texts alone have 80,000 characters, so the transcript must itself be shortened
  // to below 28,000, yet keep the beginning.
  expect(transcript.length).toBeLessThan(8000 * 3.5);
});

it("gives up when the request alone is too long, and tells how much it needs", async () => {
  const { events } = await shrink([start[0], { role: "user", content: "x".repeat(40_000) }], "");
  const { error = "" } = events.at(-1) ?? {};
  expect(error).toContain(WINDOW_TOO_SMALL);
  // The message mustn't read like a provider's refusal, which `askModel` would recognise with the
  // same function.
  expect(tellsOfFullWindow(String(error))).toBe(false);
  // `fixed` is the 2000 tokens for the answer plus 2 for the system message. The request adds
  // 11,429, which makes 13,431. `hasTools` is false because the conversation was made with an
  // overhead of 0.
  expect(JSON.parse(String(error).slice(WINDOW_TOO_SMALL.length))).toEqual({
    window: 10_000,
    needed: 13_431,
    fixed: 2002,
    hasTools: false,
  });
});

it("goes on after a message that was too long, with its beginning and where the rest is", async () => {
  // Only the first request may be cut, since `cutEarlierRequests` spares the newest. It's cut at
  // the end of a line, so the note gives an offset without a column.
  const { conversation, events } = await shrink(
    [start[0], request("line\n".repeat(10_000)), request("Hello again.")],
    "",
  );
  expect(events).toEqual([]);
  expect(conversation.messages.slice(1)).toMatchObject([
    {
      content: [
        { text: expect.stringMatching(/^line\n.*in \/kept\/request; go on there with offset \d+\.\]$/s) },
      ],
    },
    { content: [{ text: "Hello again." }] },
  ]);
  expect(conversation.tokens).toBeLessThan(8000);
});

it("doesn't send a local conversation to a model elsewhere", async () => {
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const main = { ...preset, apiEndpoint: "http://localhost:1234/v1" };
  const { asked } = await shrink([...start, ...rounds], "Short.", {
    main,
    helper: { ...preset, model: "helper" },
  });
  // The helper would be asked first otherwise, but its endpoint isn't local like that of `main`.
  expect(asked).toEqual(["main"]);
});

it.each([
  [
    "is longer than it was believed to be",
    "This model's maximum context length is 10000 tokens. However, you requested 13000 tokens (9500 in the messages, 3500 in the completion)",
    { tokens: 9500, window: 10_000 },
  ],
  [
    "fits into a smaller window",
    "maximum context length is 8000 tokens",
    { tokens: 8900, window: 8000, told: 8000 },
  ],
  [
    "is longer than its estimate",
    "exceeds the available context size (8192 tokens)",
    { tokens: 8900, window: 8010, told: 8192 },
  ],
  ["is refused without a word", "too long", { tokens: 8900, window: 8010, told: null }],
])("learns when a conversation %s", (_, refusal, learnt) => {
  // A copy, because `learnWindow` writes the window into the preset, which the other cases share.
  const main = { ...preset };
  const conversation = new Conversation([{ role: "user", content: "字".repeat(8900) }], 0);
  learnWindow(refusal, conversation, main);
  const { tokens, toldWindow: told } = conversation;
  // In the last three cases, the window is the smaller of the one named and 8010, nine tenths of
  // the 8900 tokens. The first refusal gives the prompt's real size, so only `tokens` changes. Its
  // `told` is undefined, which `toEqual` treats like a missing key.
  expect({ tokens, window: main.max_tokens, told }).toEqual(learnt);
});
