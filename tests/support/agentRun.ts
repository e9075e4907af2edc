/*
 * Sends one model request over the socket and gathers the response events that carry its id. The
 * returned handle lets a test read what has come so far or wait for a certain event; each waiter
 * looks through the gathered events at once and again whenever one arrives.
 */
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

/**
 * Counts from each call of `event` or `end`, not from the start of the run.
 */
const GIVE_UP_MS = 60_000;

export interface RunOptions extends Partial<LLMRequestPayload> {
  projectDir: string;
  chatId: string;
  permissionMode?: PermissionMode;
}

/** Sends one model request, as a window does within a turn. */
export async function runAgent(client: SocketClient, prompt: string, options: RunOptions): Promise<AgentRun> {
  const id = options.id ?? randomUUID();
  const events: LLMResponseEvent[] = [];
  const waiting = new Set<() => void>();
  // Listening starts before the request is sent, so that no early event is lost.
  const stopListening = client.on("llm:response", (event) => {
    if (event.id !== id) return;
    events.push(event);
    if (event.done || event.error) stopListening();
    // Goes through a copy, because a check that finds its event removes itself from the set.
    for (const check of [...waiting]) check();
  });
  const find = (fits: (event: LLMResponseEvent) => boolean, what: string): Promise<LLMResponseEvent> =>
    new Promise((resolve, reject) => {
      const check = () => {
        const found = events.find(fits);
        if (!found) return;
        clearTimeout(timer);
        waiting.delete(check);
        resolve(found);
      };
      const timer = setTimeout(
        () => reject(new Error(`No ${what} came, but ${JSON.stringify(events).slice(0, 3000)}`)),
        GIVE_UP_MS,
      );
      waiting.add(check);
      // The event may have come already. This call must stay below `timer`, which `check` clears
      // when it succeeds.
      check();
    });
  // The options override the defaults above them, but `id` comes last because the listener filters
  // by it.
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
    // Hands out the live array, which goes on growing until the run ends.
    events: () => events,
    event: async (field) => {
      const event = await find((event) => event[field] !== undefined, field);
      return event[field] as NonNullable<LLMResponseEvent[typeof field]>;
    },
    // An error resolves this too, so a test that cares has to look at the event.
    end: () => find((event) => Boolean(event.done || event.error), "end"),
  };
}
