/*
 * Runs the agent against a scripted provider under the presets of many vendors and checks that
 * what it sends back in later requests is accepted. Most of it is `playTwoTurns`, which plays the
 * same rounds for a preset in a new chat and then in a continued one, and compares the recorded
 * requests. The tests after it use single answers to check the cost of a run and the waiting at a
 * rate limit. The testbed and its provider are shared, so requests recorded by one test have to be
 * cleared before others are counted.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { LLMRequestPayload, ModelPreset, ProviderMessage } from "../contract";
import { PREDEFINED_PROVIDERS } from "../window/catalogue/predefined";
import { buildPreset } from "../window/catalogue/presets/buildPreset";
import { practicePreset, runAgent } from "./support/agentRun";
import { type Part, type ScriptedProvider, startProvider, VENDORS, type Vendor } from "./support/provider";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
beforeAll(async () => {
  testbed = await openTestbed({ opensProject: true });
  await writeFile(join(testbed.project.path, "a.txt"), "alpha\n");
});
afterAll(() => testbed?.close());

/**
 * `place` is spread last, so `more` can't move a run to another project or chat. The events are
 * read after `run.end()` has resolved, as the spread before them is evaluated first.
 */
const ask = async (modelPreset: ModelPreset, more: Partial<LLMRequestPayload> = {}) => {
  const place = { projectDir: testbed.project.path, chatId: "chat" };
  const run = await runAgent(testbed.client, "Look.", { modelPreset, ...more, ...place });
  return { ...(await run.end()), events: run.events() };
};

/**
 * Every model of every predefined provider but Vantre's own, so a model added to the catalogue is
 * tested without a change here. High effort is set to have reasoning in play.
 */
const CATALOGUE = PREDEFINED_PROVIDERS.filter(({ isVantreProvider }) => !isVantreProvider).flatMap(
  (provider) =>
    provider.models.map(
      (model): ModelPreset => ({ ...buildPreset(provider, model), apiKey: "key", reasoning_effort: "high" }),
    ),
);
/**
 * The name has to stand in the catalogue exactly so; the cast drops the `undefined` that `find`
 * may return.
 */
const known = (model: string) => CATALOGUE.find((preset) => preset.model === model) as ModelPreset;
/**
 * For servers and models given by address and name. `more` comes last and may override anything,
 * such as the API that LM Studio is spoken to with.
 */
const custom = (apiEndpoint: string, model: string, more?: Partial<ModelPreset>): ModelPreset => ({
  ...practicePreset,
  apiEndpoint,
  model,
  supportsReasoningEffort: true,
  reasoning_effort: "high",
  ...more,
});

const READ = { call: "Read", input: { file_path: "a.txt" } };
/**
 * Each inner list is one answer. Three end in a call and the fourth in text; the second has no
 * reasoning, so a call without any is covered too.
 */
const ROUNDS: Part[][] = [
  [{ reasoning: "First the file." }, "I'll look.", READ],
  [READ],
  [{ reasoning: "Once more." }, READ],
  [{ reasoning: "That's all." }, "It says alpha."],
];
/**
 * Each id ties a call to its result in the told turn, and there are as many as `ROUNDS` has calls.
 */
const IDS = ["one", "two", "three"];
/** The first turn as a window of old tells it: all calls in one answer. */
const SECOND_TURN: ProviderMessage[] = [
  { role: "system", content: "You are a practice agent." },
  { role: "user", content: "Look." },
  {
    role: "assistant",
    reasoning_content: "First the file.",
    content: [
      { type: "text", text: "I'll look." },
      ...IDS.map((id) => ({ type: "tool_use" as const, id, name: "Read", input: READ.input })),
    ],
  },
  { role: "user", content: IDS.map((id) => ({ type: "tool_result", tool_use_id: id, content: "alpha" })) },
  { role: "assistant", content: "It says alpha." },
  { role: "user", content: "And now?" },
];

/**
 * The first pass sends only the system prompt and the question, the second the whole told
 * conversation. `refusals` is the number of rejected requests expected in the first pass; the
 * second must have none, so what a refusal taught has to last beyond its turn.
 */
async function playTwoTurns(provider: ScriptedProvider, preset: ModelPreset, { refusals = 0 } = {}) {
  for (const messages of [SECOND_TURN.slice(0, 2), SECOND_TURN]) {
    // Emptied in place, since the provider goes on recording into this same array; the counts
    // below are then for one pass.
    provider.requests.length = 0;
    for (const round of ROUNDS) provider.nextRound(...round);
    const { error, events } = await ask(preset, { messages });
    expect(error).toBeUndefined();
    expect(events.map(({ delta }) => (delta?.type === "reasoning" ? delta.text : "")).join("")).toBe(
      "First the file.Once more.That's all.",
    );
    // A request with problems is one the provider refused. With one refusal expected, five
    // requests come in and four are taken, one for each round.
    const taken = provider.requests.filter(({ problems }) => !problems.length);
    expect(provider.requests.length - taken.length, provider.problems().join()).toBe(
      messages === SECOND_TURN ? 0 : refusals,
    );
    expect(taken).toHaveLength(ROUNDS.length);

    // What a vendor caches holds only while a request begins with the one before and thinks as that did.
    const bodies = taken.map(({ body }) =>
      JSON.parse(JSON.stringify(body, (key, value) => (key === "cache_control" ? undefined : value))),
    );
    // The list of messages has another name in each API format. The cache marks were dropped
    // above, since a mark set on another message would make equal beginnings differ.
    const told = bodies.map((body) => body.messages ?? body.input ?? body.contents);
    for (let at = 1; at < told.length; at++) {
      // The second request, for instance, must start with all messages of the first, unchanged.
      // After a refusal the earlier messages may be told in another form, so runs that expect one
      // skip this.
      if (!refusals) expect(told[at].slice(0, told[at - 1].length)).toEqual(told[at - 1]);
      expect(bodies[at].thinking).toEqual(bodies[0].thinking);
    }
    // The equality above also holds when no body has `thinking` at all, so here it must be present
    // and switched on.
    if (/haiku/.test(preset.model)) expect(bodies[0].thinking.type).toBe("enabled");
    // The user's question is cut off by `slice(1)`. A message with results yields their number,
    // here 3, and others their text, which shows that all three results stayed together in one
    // message.
    if (messages === SECOND_TURN)
      expect(taken[0].messages.slice(1).map(({ text, results }) => results.length || text)).toEqual([
        "I'll look.",
        3,
        "It says alpha.",
        "And now?",
      ]);
  }
  provider.requests.length = 0;
}

describe("two turns of three rounds with reasoning", () => {
  it.each([
    ...CATALOGUE.map((preset) => [preset.name, preset] as const),
    [
      "DeepSeek as a provider of the user's",
      custom("https://api.deepseek.com/v1", "deepseek-v4-pro"),
    ] as const,
    ["Gemini behind OpenRouter", custom("https://openrouter.ai/api/v1", "google/gemini-3-pro")] as const,
    ["xAI", custom("https://api.x.ai/v1", "grok-4")] as const,
  ])("pass with %s", (_name, preset) => playTwoTurns(testbed.provider, preset));

  // Neither model is told apart by a setting in its preset, so the agent has to learn from the one
  // refusal whether reasoning goes back.
  it.each([
    ["refuses", custom("https://api.mistral.ai/v1", "magistral-medium")],
    ["demands", custom("https://api.deepseek.com/v1", "a-name-of-the-future")],
  ])("pass after one refusal where a server %s its reasoning back", (_what, preset) =>
    playTwoTurns(testbed.provider, preset, { refusals: 1 }),
  );

  it.each<[string, Vendor, string, Partial<ModelPreset>?]>([
    ["Ollama", VENDORS.ollama, "qwen3:8b"],
    ["LM Studio", VENDORS["lm-studio"], "gpt-oss-20b", { apiCompatibility: "openai-responses" }],
    ["llama-server", VENDORS["llama-server"], "Kimi-K2-Instruct"],
    ["vLLM", VENDORS.vllm, "Devstral-Small"],
  ])("pass with %s", async (_name, vendor, model, more) => {
    // These vendors get a server of their own that plays them; `finally` stops it even when an
    // expectation fails.
    const local = await startProvider({ vendor });
    await playTwoTurns(local, custom(`${local.address}/v1`, model, more)).finally(local.stop);
  });
});

/**
 * The cached part is contained in the input: with 98,000 read from the cache and 2,000 written to
 * it, none of the 100,000 is left at the plain price.
 */
const USAGE = { input: 100_000, cached: 98_000, output: 200 };
// In the row on reasoning, the 900 are part of the 1000 output tokens: 1000 at 10 per million make
// 0.01. Counting them twice would give 0.019, leaving them out 0.001.
it.each<[string, ModelPreset, Part, number | undefined]>([
  [
    "reads and writes of the cache",
    known("claude-sonnet-4-6"),
    { usage: { ...USAGE, cacheWritten: 2000 } },
    0.0399,
  ],
  ["what a gateway says", known("moonshotai/kimi-k3"), { usage: { ...USAGE, cost: 0.0123 } }, 0.0123],
  [
    "reasoning that is counted apart",
    custom("https://api.x.ai/v1", "grok-4", { input_cpm: 0, output_cpm: 10 }),
    { usage: { output: 1000, reasoning: 900 } },
    0.01,
  ],
  ["nothing for a model without prices", practicePreset, { usage: USAGE }, undefined],
])("bills %s", async (_what, preset, usage, cost) => {
  testbed.provider.next("Hello.", usage);
  // Rounding to six places evens out floating-point error. Without prices both sides are
  // undefined, so a cost of 0 would fail.
  expect((await ask(preset)).usage?.cost?.toFixed(6)).toBe(cost?.toFixed(6));
});

it.each([
  ["a minute", "GenerateRequestsPerMinutePerProjectPerModel", true],
  ["a day", "GenerateRequestsPerDayPerProjectPerModel", false],
])("waits out a limit for %s: %s %s", async (_what, quotaId, waits) => {
  const message = "You exceeded your current quota, please check your plan and billing details.";
  // Message and short delay are the same in both cases, so only the quota's id can tell a limit
  // worth waiting for from one that isn't.
  const details = [{ violations: [{ quotaId }] }, { retryDelay: "0.1s" }];
  testbed.provider.next({ refuse: 429, message, more: { details } });
  const { done = false, events } = await ask(known("gemini-3.1-pro-preview"));
  // A limit by the minute must show a wait and then finish; one by the day must do neither, so
  // `waits` stands for both values.
  expect([done, events.some(({ rateLimitWait }) => rateLimitWait)]).toEqual([waits, waits]);
});
