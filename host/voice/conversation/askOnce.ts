import { type ConversationModels, hostText, isLocalEndpoint, type ModelPreset } from "../../../contract";
import type { CallModel } from "../../models/modelCall";

/**
 * The model with which the user talks. It's the helper model from the settings, since that's faster. But if the main
 * model is local, that one is used, so that the conversation doesn't leave this machine.
 */
export const talkingModel = ({ mainPreset, helperPreset }: ConversationModels): ModelPreset | null =>
  mainPreset && (isLocalEndpoint(mainPreset.apiEndpoint) ? mainPreset : (helperPreset ?? mainPreset));

export const NO_MODEL = {
  ok: false,
  code: "no-model",
  error: hostText("noModel"),
};

/** Asks the model one question, without tools. Fails if the signal aborts the answer. */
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
  return text.trim();
}
