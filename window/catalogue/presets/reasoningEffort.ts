import type { ProviderModel, ReasoningEffort } from "../../../contract";

type ThinkingModel = Pick<ProviderModel, "supportsReasoningEffort" | "reasoning_effort" | "capabilities">;

export const supportsReasoning = ({ supportsReasoningEffort, capabilities }: ThinkingModel): boolean =>
  supportsReasoningEffort ?? Boolean(capabilities?.reasoningType);

const isSwitch = (effort: ReasoningEffort): boolean => effort === "on" || effort === "off";

function isOffered({ capabilities }: ThinkingModel, effort: ReasoningEffort): boolean {
  if (capabilities?.reasoningType === "on-off") return isSwitch(effort);
  const allowed = capabilities?.allowedReasoningEfforts;
  return allowed?.length ? allowed.includes(effort) : !isSwitch(effort);
}

const ownEffort = ({ reasoning_effort, capabilities }: ThinkingModel): ReasoningEffort | undefined =>
  reasoning_effort ?? capabilities?.defaultReasoningEffort;

/** The effort after a change of models: the same as before if the new model supports it. */
export function carryEffort(
  model: ThinkingModel,
  before: ReasoningEffort | undefined,
  otherwise: ReasoningEffort,
): ReasoningEffort | undefined {
  if (!supportsReasoning(model)) return undefined;
  return before && isOffered(model, before) ? before : (ownEffort(model) ?? otherwise);
}

/** The effort that a model actually uses: the requested one, or another if the model doesn't support it. */
export function effortInForce(model: ThinkingModel, asked: ReasoningEffort | undefined): ReasoningEffort {
  if (model.capabilities?.reasoningType === "on-off")
    return (asked ?? ownEffort(model)) === "off" ? "off" : "on";
  if (!asked) return ownEffort(model) ?? "medium";
  const level = asked === "on" ? "medium" : asked === "off" ? "low" : asked;
  return isOffered(model, level) ? level : (ownEffort(model) ?? "high");
}
