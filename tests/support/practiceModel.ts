import type { SocketClient } from "./socketClient";

const practice = (max_tokens: number) => ({
  id: "practice",
  name: "Practice",
  apiEndpoint: "https://models.example/v1",
  models: [{ id: "practice-large", name: "practice-large", max_tokens, max_completion_tokens: 4000 }],
});

/** Gives the windows to come a model to talk to, which the scripted provider plays. */
export async function addPracticeModel(client: SocketClient, window = 40_000): Promise<void> {
  await client.request("store:setApiKey", "practice", "practice-key");
  await client.request("store:set", "customProviders", [practice(window)]);
}
