/*
 * Runs the loop against a fake model call that fails for one model name, and checks that `standIn`
 * then answers and that `working` names the model of each request.
 */
import { expect, it } from "vitest";
import { practicePreset as chosen } from "../../tests/support/agentRun";
import { type CallModel, ModelCallError } from "../models/modelCall";
import { Steering } from "./loop/steering";
import { createRunLoop, type Working } from "./runLoop";

it("goes on with the chat's own model if the agent's is gone, and says so to whoever asks what is in use", async () => {
  const working = new Set<Working>();
  const inUse: string[] = [];
  const callModel: CallModel = async function* ({ preset }) {
    // Read during the request, because an entry stays in `working` only until its loop ends.
    inUse.push(...[...working].map(({ preset }) => preset.model));
    // No usage was reported yet. Once prompt tokens are counted, the error is rethrown and
    // `standIn` isn't tried.
    if (preset.model === "gone") throw new ModelCallError("There is no such model.", { status: 404 });
    yield { type: "text", text: "Done" };
    yield { type: "finish", reason: "stop", usage: { inputTokens: 1, outputTokens: 1 } };
  };
  const run = createRunLoop({
    callModel,
    working,
    warmUp() {},
    beginAt: () => () => {},
  } as unknown as Parameters<typeof createRunLoop>[0]);
  const { text } = await run({
    preset: { ...chosen, model: "gone" },
    standIn: chosen,
    worksFor: { chatId: "chat", project: {} as never },
    messages: [{ role: "user", content: "Go" }],
    signal: new AbortController().signal,
    emit() {},
    steering: new Steering(),
  } as unknown as Parameters<typeof run>[0]);
  // The size 0 shows that the failed run removed its entry too.
  expect([text, inUse, working.size]).toEqual(["Done", ["gone", chosen.model], 0]);
});
