import {
  type ConversationModels,
  hostText,
  isLocalEndpoint,
  type ModelPreset,
  stripThinkTags,
} from "../../../contract";
import type { CallModel } from "../../models/modelCall";

/**
 * Returns the model for conversations. Usually that's the model for small tasks, since it's faster. But if the main
 * model is local, the main model is used, so that the conversation stays on this machine.
 */
export const talkingModel = ({ mainPreset, helperPreset }: ConversationModels): ModelPreset | null =>
  mainPreset && (isLocalEndpoint(mainPreset.apiEndpoint) ? mainPreset : (helperPreset ?? mainPreset));

export const NO_MODEL = {
  ok: false,
  code: "no-model",
  error: hostText("noModel"),
};

export async function askOnce(
  callModel: CallModel,
  preset: ModelPreset,
  question: string,
  signal: AbortSignal,
): Promise<string> {
  let text = "";
  for await (const part of callModel({
    preset,
    messages: [{ role: "user", content: question }],
    tools: [],
    signal,
  }))
    if (part.type === "text") text += part.text;
  signal.throwIfAborted();
  return stripThinkTags(text).trim();
}
