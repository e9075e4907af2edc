import type { ModelPreset } from "../../../contract";
import type { Protocol } from "../protocol";

/** What matters about the model that will read a conversation. */
export interface Reader {
  protocol: Protocol;
  /** only the model that gave a piece of provider state gets it back */
  stateOwner: string;
  images: boolean;
  pdfs: boolean;
  videos: boolean;
  /** without tools, earlier calls are told as text: some providers refuse calls of tools they don't know */
  tools: boolean;
  /** wants its reasoning back with its tool calls */
  reasoningWithCalls: boolean;
  /** thinks unless told not to, and takes the word in the user's text */
  thinkingOff: boolean;
}

export function readerOf(preset: ModelPreset, protocol: Protocol, tools: boolean): Reader {
  const can = preset.capabilities ?? {};
  return {
    protocol,
    stateOwner: `${protocol} ${preset.provider_id} ${preset.model}`,
    images: preset.visionEnabled !== false && can.supportsImage !== false,
    // many servers that speak chat completions fail on documents
    pdfs: protocol === "openai-chat-completions" ? can.supportsPdf === true : can.supportsPdf !== false,
    videos: protocol === "google" && can.supportsVideo !== false,
    tools,
    reasoningWithCalls: can.requiresReasoningContentWithToolCalls === true,
    thinkingOff: preset.supportsReasoningEffort === true && preset.reasoning_effort === "off",
  };
}
