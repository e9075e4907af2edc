import type { JSONObject, LanguageModelV3Prompt } from "@ai-sdk/provider";
import type { ModelPreset, ReasoningEffort } from "../../contract";
import type { Asked } from "./callOptions";

interface Reasoning {
  options?: JSONObject;
  /** tokens of the output limit that are reserved for thinking */
  budget?: number;
}

export function reasoningOptions({ preset, protocol, prompt, refused }: Asked, limit?: number): Reasoning {
  const effort =
    preset.supportsReasoningEffort && !refused.has("reasoning") ? preset.reasoning_effort : undefined;
  // Models that only turn thinking on or off accept no level. For "off", `buildPrompt.ts` adds "/no_think".
  const reasoningEffort = effort && !isSwitch(preset) ? level(preset, effort) : undefined;
  switch (protocol) {
    case "openai-responses": {
      const reasoningSummary = refused.has("summary") ? undefined : "auto";
      return {
        options: { store: false, ...(effort && { forceReasoning: true, reasoningEffort, reasoningSummary }) },
      };
    }
    case "openai-chat-completions":
      return { options: { reasoningEffort } };
    case "google": {
      const thinkingLevel = reasoningEffort === "none" ? "low" : reasoningEffort;
      return { options: effort && { thinkingConfig: { includeThoughts: true, thinkingLevel } } };
    }
    case "anthropic-messages":
      return effort ? anthropicThinking(preset.model, reasoningEffort ?? effort, prompt, limit) : {};
  }
}

const isSwitch = ({ capabilities, reasoning_effort: effort }: ModelPreset): boolean =>
  capabilities?.reasoningType === "on-off" || effort === "on" || effort === "off";

const SCALE: ReasoningEffort[] = ["low", "medium", "high", "xhigh", "max"];

/** The chosen level, or the next weaker one that the model offers. If it offers no weaker one, its weakest level. */
function level({ capabilities }: ModelPreset, effort: ReasoningEffort): ReasoningEffort {
  const offered = capabilities?.allowedReasoningEfforts ?? ["low", "medium", "high"];
  if (effort === "none" || offered.includes(effort)) return effort;
  const rank = SCALE.indexOf(effort);
  const weaker = SCALE.filter((other, index) => index < rank && offered.includes(other)).at(-1);
  return weaker ?? SCALE.find((other) => offered.includes(other)) ?? "high";
}

const BUDGETS: Partial<Record<ReasoningEffort, number>> = { low: 4_000, medium: 12_000 };
const LARGEST_BUDGET = 32_000;
const SMALLEST_BUDGET = 1_024;

/** Claude models up to 4.5 take a number of tokens for their thinking. Newer ones take a level of effort instead. */
const TAKES_BUDGET = /claude-(3|(opus|sonnet|haiku)-4-([0-5]|\d{8})(-|$))/;

function anthropicThinking(
  model: string,
  effort: ReasoningEffort,
  prompt: LanguageModelV3Prompt,
  limit = 0,
): Reasoning {
  if (effort === "none" || effort === "off") return { options: { thinking: { type: "disabled" } } };
  if (/claude-/.test(model) && !TAKES_BUDGET.test(model)) {
    // Models after 4.6 return their thinking only on request.
    const display = /-4-6/.test(model) ? undefined : "summarized";
    return {
      options: { thinking: { type: "adaptive", display }, effort: effort === "on" ? undefined : effort },
    };
  }
  const budget = Math.min(BUDGETS[effort] ?? LARGEST_BUDGET, Math.floor(limit / 2));
  // If a budget for thinking is set, the provider refuses requests in which the turn's first answer has no signed
  // thinking.
  if (budget < SMALLEST_BUDGET || lacksThinking(prompt)) return {};
  return { options: { thinking: { type: "enabled", budgetTokens: budget } }, budget };
}

/**
 * Whether the model's first answer to the user's last message has no thinking. Only the first answer matters, since
 * these models don't think again after a tool's result.
 */
function lacksThinking(prompt: LanguageModelV3Prompt): boolean {
  const start = prompt.findLastIndex(({ role }, at) => role === "user" && prompt[at - 1]?.role !== "tool");
  const first = prompt[start + 1];
  return first?.role === "assistant" && first.content[0]?.type !== "reasoning";
}
