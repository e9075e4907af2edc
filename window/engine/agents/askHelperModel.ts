import type { ModelPreset, ProviderMessage } from "../../../contract";
import { startLLMRequest } from "../../context";

/** Gets a short answer from the helper model, which does small tasks such as finding a title. */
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
