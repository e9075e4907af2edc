import type { SocketClient } from "./socketClient";

const PRACTICE = {
  id: "practice",
  name: "Practice",
  apiEndpoint: "https://models.example/v1",
  models: [{ id: "practice-large", name: "practice-large", max_tokens: 40_000, max_completion_tokens: 4000 }],
};

/** Gives the windows to come a model to talk to, which the scripted provider plays. */
export async function addPracticeModel(client: SocketClient): Promise<void> {
  await client.request("store:setApiKey", PRACTICE.id, "practice-key");
  await client.request("store:set", "customProviders", [PRACTICE]);
}
