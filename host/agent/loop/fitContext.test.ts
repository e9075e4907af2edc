import { expect, it } from "vitest";
import type { ModelPreset } from "../../../contract";
import type { CallModel, ModelMessage } from "../../models/modelCall";
import { Conversation } from "./conversation";
import type { LoopEvent } from "./events";
import { fitContext } from "./fitContext";
import { createUsageTotals } from "./usage";

const preset = {
  model: "main",
  apiEndpoint: "https://x.example",
  max_tokens: 10_000,
  max_completion_tokens: 2000,
  input_cpm: 1,
  output_cpm: 1,
} as ModelPreset;

const round = (id: string, name: string, size: number): ModelMessage[] => [
  { role: "assistant", content: [{ type: "tool_use", id, name, input: { file_path: `${id}.ts` } }] },
  { role: "user", content: [{ type: "tool_result", tool_use_id: id, content: "x\n".repeat(size / 2) }] },
];

async function shrink(
  messages: ModelMessage[],
  summary: string,
  more: { main?: ModelPreset; helper?: ModelPreset } = {},
) {
  const events: LoopEvent[] = [];
  const asked: string[] = [];
  let transcript = "";
  const callModel: CallModel = async function* ({ preset, messages }) {
    asked.push(preset.model);
    transcript = String(messages.at(-1)?.content);
    yield { type: "text", text: summary };
    yield { type: "finish", reason: "stop", usage: { inputTokens: 1_000_000, outputTokens: 0 } };
  };
  const conversation = new Conversation(messages, 0);
  const usage = createUsageTotals(preset);
  const end = fitContext(conversation, more.main ?? preset, {
    callModel,
    helper: more.helper,
    usage,
    emit: (event) => events.push(event),
    signal: new AbortController().signal,
  });
  await end.catch((error) => events.push({ error: error.message }));
  return { conversation, events, asked, transcript, usage };
}

const start: ModelMessage[] = [
  { role: "system", content: "Rules" },
  { role: "user", content: "Please mend it." },
];

it("puts stubs in the place of old results, oldest first, and keeps the newest and what can't be had again", async () => {
  const { conversation, events, asked } = await shrink(
    [
      ...start,
      ...round("a", "Read", 9000),
      ...round("b", "Edit", 9000),
      ...round("c", "Read", 9000),
      ...round("d", "Read", 7000),
    ],
    "",
  );
  expect(events).toEqual([{ toolResultsEvicted: { toolCallIds: ["a", "c"] } }]);
  expect(conversation.messages[3].content).toMatchObject([
    { content: "[Read: a.ts — re-read before editing; not shown: 9 KB, 4,500 lines omitted]" },
  ]);
  expect(conversation.tokens).toBeLessThan(8000);
  expect(asked).toEqual([]);
});

it("then summarises what is old, and keeps the user's request", async () => {
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const { conversation, events, usage } = await shrink([...start, ...rounds], "All was well.");
  expect(events).toEqual([{ contextCompacting: true }, { contextCompacting: false }]);
  const [system, summary, next] = conversation.messages;
  expect(system).toBe(start[0]);
  expect(summary.content).toMatch(/All was well\.[\s\S]*Please mend it\.$/);
  expect(next.role).toBe("assistant");
  expect(conversation.tokens).toBeLessThan(8000);
  expect(usage.cost).toBe(1);
});

it("summarises the beginning of a long talk too", async () => {
  const said = Array.from({ length: 8 }, (): ModelMessage[] => [
    { role: "assistant", content: "word ".repeat(2000) },
    { role: "user", content: "Go on." },
  ]);
  const { transcript } = await shrink([...start, ...said.flat()], "They talked.");
  expect(transcript).toContain("Please mend it.");
  expect(transcript.length).toBeLessThan(20_000);
});

it("gives up in words that make the window reduce the chat", async () => {
  const { events } = await shrink([start[0], { role: "user", content: "x".repeat(40_000) }], "");
  expect(events.at(-1)?.error).toMatch(/context window.*escalating for persisted compaction/);
  expect(events.at(-1)?.error).not.toMatch(/\d/);
});

it("doesn't send a local conversation to a model elsewhere", async () => {
  const rounds = ["a", "b", "c", "d"].flatMap((id) => round(id, "Edit", 9000));
  const main = { ...preset, apiEndpoint: "http://localhost:1234/v1" };
  const { asked } = await shrink([...start, ...rounds], "Short.", {
    main,
    helper: { ...preset, model: "helper" },
  });
  expect(asked).toEqual(["main"]);
});
