import { randomUUID } from "node:crypto";
import type { LLMRequestPayload, LLMResponseEvent, ModelPreset, PermissionMode } from "../../contract";
import type { SocketClient } from "./socketClient";

/** A model on another machine, as the host sees it; its requests reach the scripted provider. */
export const practicePreset: ModelPreset = {
  provider_id: "practice",
  model_id: "practice-large",
  name: "Practice",
  provider: "Practice",
  model: "practice-large",
  apiEndpoint: "https://models.example/v1",
  apiKey: "practice-key",
  apiCompatibility: "openai-chat-completions",
  max_tokens: 200_000,
  max_completion_tokens: 32_000,
};

export interface AgentRun {
  id: string;
  events(): LLMResponseEvent[];
  /** the first event of this kind, as soon as it has come */
  event<Field extends keyof LLMResponseEvent>(field: Field): Promise<NonNullable<LLMResponseEvent[Field]>>;
  /** the last event: `done` or `error` */
  end(): Promise<LLMResponseEvent>;
}

export interface RunOptions extends Partial<LLMRequestPayload> {
  projectDir: string;
  chatId: string;
  permissionMode?: PermissionMode;
}

/** Sends one model request, as a window does within a turn. */
export async function runAgent(client: SocketClient, prompt: string, options: RunOptions): Promise<AgentRun> {
  const id = options.id ?? randomUUID();
  const before = client.events("llm:response").length;
  const events = () =>
    client
      .events("llm:response")
      .slice(before)
      .filter((event) => event.id === id);
  const find = async <T>(pick: (events: LLMResponseEvent[]) => T | undefined, what: string): Promise<T> => {
    for (const deadline = Date.now() + 20_000; Date.now() < deadline; ) {
      const found = pick(events());
      if (found !== undefined) return found;
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    throw new Error(`No ${what} came. Events: ${JSON.stringify(events()).slice(0, 3000)}`);
  };
  await client.request("llm:request", {
    modelPreset: practicePreset,
    messages: [
      { role: "system", content: "You are a practice agent." },
      { role: "user", content: prompt },
    ],
    permissionMode: 4,
    ...options,
    id,
  });
  return {
    id,
    events,
    event: (field) =>
      find((all) => all.find((event) => event[field] !== undefined)?.[field] as never, String(field)),
    end: () => find((all) => all.find((event) => event.done || event.error), "end"),
  };
}
