import { afterEach, beforeEach, describe, expect, it } from "vitest";
import type { ModelPreset } from "../../contract";
import { type ScriptedProvider, startProvider } from "../../tests/support/provider";
import { createCallModel } from "./callModel";
import type { ModelCall, ModelPart, ModelTool } from "./modelCall";

let provider: ScriptedProvider;
beforeEach(async () => {
  provider = await startProvider();
  process.env.VANTRE_PROVIDER_HOSTS = provider.env.VANTRE_PROVIDER_HOSTS;
});
afterEach(async () => {
  delete process.env.VANTRE_PROVIDER_HOSTS;
  await provider.stop();
});

const preset = (fields: Partial<ModelPreset> = {}): ModelPreset => ({
  provider_id: "custom",
  model_id: "m",
  name: "Custom m",
  provider: "Custom",
  model: "m",
  apiEndpoint: "https://models.example/v1",
  apiKey: "secret-key",
  max_tokens: 100_000,
  ...fields,
});
const VENDORS: Record<string, Partial<ModelPreset>> = {
  "anthropic-messages": {
    provider_id: "1",
    model: "claude-sonnet-4-6",
    apiEndpoint: "https://api.anthropic.com/v1/messages",
  },
  "openai-responses": { provider_id: "2", model: "gpt-5.4", apiEndpoint: "https://api.openai.com/v1/" },
  google: {
    provider_id: "03",
    model: "gemini-3.1-pro-preview",
    apiEndpoint: "https://generativelanguage.googleapis.com/v1beta/models/",
  },
  "openai-chat-completions": {},
};
const READ: ModelTool = {
  name: "Read",
  description: "Reads a file",
  parameters: { type: "object", properties: { file_path: { type: "string" } } },
};
const callModel = createCallModel(() => "/nowhere");
async function run(call: Partial<ModelCall>): Promise<ModelPart[]> {
  const parts: ModelPart[] = [];
  const all = { preset: preset(), messages: [{ role: "user" as const, content: "Hi" }], tools: [], ...call };
  for await (const part of callModel({ signal: new AbortController().signal, ...all })) parts.push(part);
  return parts;
}

describe.each(Object.entries(VENDORS))("%s", (_, vendor) => {
  it("streams", async () => {
    provider.next(
      { reasoning: "Hm. " },
      "I'll look.",
      { call: "Read", input: { file_path: "a" }, id: "call_0" },
      { call: "Read", input: { file_path: "b" }, id: "call_1" },
      { usage: { input: 100, output: 20, cached: 60 } },
    );
    const p = preset({ ...vendor, supportsReasoningEffort: true, reasoning_effort: "high" });
    const parts = await run({ preset: p, tools: [READ] });
    const calls = parts.filter((part) => part.type === "tool-call");
    const finish = parts.at(-1);
    await run({
      preset: p,
      tools: [READ],
      messages: [
        { role: "system", content: "Be good" },
        { role: "user", content: "Hi" },
        {
          role: "assistant",
          providerState: finish?.type === "finish" ? finish.providerState : 0,
          content: [
            { type: "text", text: "I'll look." },
            ...calls.map(({ id, name, input }) => ({
              type: "tool_use" as const,
              id,
              name,
              input: input ?? {},
            })),
          ],
        },
        {
          role: "user",
          content: calls.map(({ id }) => ({
            type: "tool_result" as const,
            tool_use_id: id,
            content: `text of ${id}`,
          })),
        },
      ],
    });
    expect(provider.problems()).toEqual([]);
  });
});
