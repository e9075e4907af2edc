import type { ModelPreset, ProviderMessage } from "../../../contract";
import { startLLMRequest } from "../../context";

/** One short answer without tools, in the background. */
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
