import type { ModelPreset, ProviderMessage } from "../../../contract";
import { startLLMRequest } from "../../context";

/** Requests one short answer from the helper model, in the background and without tools. */
export async function askHelperModel(
  modelPreset: ModelPreset,
  messages: ProviderMessage[],
  place: { sessionId: string; projectPath: string },
): Promise<string> {
  const request = await startLLMRequest({
    modelPreset,
    messages,
    projectDir: place.projectPath,
    chatId: place.sessionId,
    disableTools: true,
    utilityRequest: true,
  });
  return (await request.response()).text;
}
