import type { ModelPreset } from "../../contract";
import type { SocketClient } from "./socketClient";

/** The model of `addPracticeModel`, as a window names it. */
export const PRACTICE_PRESET: ModelPreset = {
  provider_id: "practice",
  model_id: "practice-large",
  provider: "Practice",
  model: "practice-large",
  name: "practice-large",
  apiEndpoint: "https://models.example/v1",
};

/** Starts a conversation as the panel does, and answers its id. */
export async function startCompanion(client: SocketClient, projectRoot: string): Promise<string> {
  const { conversationId, error } = await client.request("companion:start", {
    projectRoot,
    mode: "voice",
    projectContext: { projectRoot },
    priorTranscript: [],
    recap: "",
    tools: [{ id: "companion.mute", name: "Companion mute", summary: "mute", tier: "tier-2" }],
    targets: [],
    mainPreset: PRACTICE_PRESET,
  });
  if (!conversationId) throw new Error(error);
  return conversationId;
}
