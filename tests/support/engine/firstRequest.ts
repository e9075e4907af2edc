/*
 * Measures how far a local engine's cache covers the first prompt of a chat. The model is stopped
 * and installed again, warmed with the prompt if asked, and then sent one short chat request whose
 * usage gives the share. Warming and request must agree in system prompt, tools and model, since a
 * cache helps only as far as the prompts begin alike.
 */
import { randomUUID } from "node:crypto";
import type { LLMResponseEvent, ModelPreset } from "../../../contract";
import { LOCAL_PROVIDER } from "../../../window/catalogue/predefined/local";
import type { SocketClient } from "../socketClient";

const PROMPT = "You work on a project of the user, and you are careful with it. ".repeat(40);

/** Starts an installed model afresh, and answers how much of a chat's first prompt the engine had read before. */
export async function cachedShareOfFirstRequest(
  client: SocketClient,
  { modelId, project, isWarmed }: { modelId: string; project: string; isWarmed: boolean },
): Promise<number> {
  await client.request("local-llm:stop-engine");
  const { error } = await client.request("local-llm:install", modelId);
  // Fetched before the error is thrown, so that the engine's log can go into the message.
  const { baseUrl, logTail } = await client.request("local-llm:get-engine-state");
  if (error) throw new Error([error, ...(logTail ?? [])].join("\n"));
  const { data } = (await (await fetch(`${baseUrl}/models`)).json()) as { data: { id: string }[] };
  const modelPreset = {
    provider: LOCAL_PROVIDER.name,
    provider_id: LOCAL_PROVIDER.id,
    model: data[0].id,
    apiEndpoint: baseUrl,
    max_tokens: 32_768,
    max_completion_tokens: 4,
  } as ModelPreset;
  const toolInputs = { modelPreset, disableDAGTools: true };
  if (isWarmed) {
    await client.request("local-llm:set-warm-prompt", {
      prompt: PROMPT,
      projectPath: project,
      reason: "",
      toolInputs,
    });
    const warmth = await client.request("local-llm:rewarm");
    if (warmth.status !== "warm") throw new Error(warmth.error);
  }
  const id = randomUUID();
  // Listens before the request is sent, so a quick answer is not missed, and passes over events
  // with other ids.
  const ended = new Promise<LLMResponseEvent>((resolve) =>
    client.on("llm:response", (event) => event.id === id && (event.done || event.error) && resolve(event)),
  );
  await client.request("llm:request", {
    ...toolInputs,
    id,
    projectDir: project,
    chatId: randomUUID(),
    messages: [
      { role: "system", content: PROMPT },
      { role: "user", content: "What does this project do?" },
    ],
  });
  const { usage, error: failure } = await ended;
  if (failure || !usage?.prompt_tokens) throw new Error(JSON.stringify(failure));
  // 900 cached tokens of 1000 give 0.9; without cache metrics the share is 0.
  return (usage.cacheMetrics?.lastRoundCachedTokens ?? 0) / usage.prompt_tokens;
}
