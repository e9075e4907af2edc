import type { ModelPreset } from "../../../contract";
import type { Extra } from "../extras";
import type { Protocol } from "../protocol";
import { habitsOf } from "../vendors";

/** The abilities and needs of the model to which a conversation is sent. */
export interface Reader {
  protocol: Protocol;
  /** identifies the model; signed or encrypted reasoning is sent back only to the model that wrote it */
  stateOwner: string;
  images: boolean;
  /** whether the model sees images in the results of tools */
  resultImages: boolean;
  pdfs: boolean;
  videos: boolean;
  /** whether the request offers tools; if not, earlier tool calls are sent as text */
  tools: boolean;
  /** for chat completions, which earlier answers include their reasoning: none, those with tool calls, or all */
  reasoning: "none" | "as it came" | "always";
  /** the model understands only tool call ids like "functions.Read:0" */
  numbersCalls: boolean;
  /** a text of the assistant must stand between a tool's result and the user's next message */
  answersResults: boolean;
  /** the model marks its texts as remarks or final answers, and needs these marks when the texts are sent back */
  hasPhases: boolean;
  /** whether the user turned thinking off; the prompt then says "/no_think" */
  thinkingOff: boolean;
}

/** `refused` names the parts of a request that the model's server has refused before. */
export function readerOf(
  preset: ModelPreset,
  protocol: Protocol,
  tools: boolean,
  refused: Set<Extra>,
): Reader {
  const can = preset.capabilities ?? {};
  const habits = habitsOf(preset);
  const isChat = protocol === "openai-chat-completions";
  const images = preset.visionEnabled !== false && can.supportsImage !== false;
  const demandsReasoning =
    can.requiresReasoningContentWithToolCalls || habits.demandsReasoning || refused.has("bare answers");
  return {
    protocol,
    stateOwner: `${protocol} ${preset.provider_id} ${preset.model}`,
    images,
    resultImages: images && !refused.has("pictures of tools"),
    // Many servers for chat completions answer with an error if they get a PDF.
    pdfs: isChat ? can.supportsPdf === true : can.supportsPdf !== false,
    videos: protocol === "google" && can.supportsVideo !== false,
    tools,
    reasoning:
      !isChat || !tools || refused.has("returned reasoning")
        ? "none"
        : demandsReasoning
          ? "always"
          : "as it came",
    answersResults: isChat && (habits.answersResults === true || refused.has("words after results")),
    numbersCalls: isChat && habits.numbersCalls === true,
    hasPhases: protocol === "openai-responses" && habits.hasPhases === true,
    thinkingOff: preset.supportsReasoningEffort === true && preset.reasoning_effort === "off",
  };
}
