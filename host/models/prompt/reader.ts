import type { ModelPreset } from "../../../contract";
import type { Extra } from "../extras";
import type { Protocol } from "../protocol";
import { habitsOf } from "../vendors";

/** What matters about the model that will read a conversation. */
export interface Reader {
  protocol: Protocol;
  /** names the model; signed or encrypted reasoning goes back only to the one that wrote it */
  stateOwner: string;
  images: boolean;
  /** sees images in the results of tools */
  resultImages: boolean;
  pdfs: boolean;
  videos: boolean;
  /** gets tools; if not, earlier calls are told as text, since some providers refuse calls of unknown tools */
  tools: boolean;
  /**
   * which reasoning the model gets back over chat completions: none, what came with its calls, or that of every
   * answer, with dots where there is none
   */
  reasoning: "none" | "as it came" | "always";
  // habits of some models, which `vendors.ts` describes
  numbersCalls: boolean;
  answersResults: boolean;
  hasPhases: boolean;
  /** the user turned its thinking off, which a word in the prompt tells the model */
  thinkingOff: boolean;
}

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
    // many servers that speak chat completions fail on documents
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
