import type { AvailableProvider, LLMRequestPayload, ModelPreset } from "../../../contract";
import { mayReadTurnsOf } from "../../chats/mayReadChat";

/**
 * The model of a chat can start agents. They can run on another model than the chat. These are the user's settings for
 * this.
 */
export interface AgentModels {
  main: ModelPreset;
  /**
   * Says which model the agents run on. "helper": the model that the user has set for small tasks. "custom": the one
   * that they have set for agents. "llm": the chat's model chooses one for each agent.
   */
  mode: "helper" | "custom" | "llm";
  helper?: ModelPreset | null;
  custom?: ModelPreset | null;
  providers: AvailableProvider[];
  mostToolCalls?: number;
}

export const agentModelsOf = (request: Omit<LLMRequestPayload, "id" | "messages">): AgentModels => ({
  main: request.modelPreset,
  mode: request.subagentModelMode ?? "helper",
  helper: request.helperModelPreset,
  custom: request.subagentModelPreset,
  providers: request.availableProviders ?? [],
  mostToolCalls: request.subagentMaxTurnsEnabled ? request.subagentMaxTurns : undefined,
});

export interface ChosenModel {
  preset: ModelPreset;
  /** set if the agent runs on the chat's model because the intended model can't be used; says why */
  fallbackReason?: string;
}

export function chooseAgentModel(models: AgentModels, wanted?: string): ChosenModel {
  const { main, mode, helper, custom } = models;
  if (mode === "llm") {
    const preset = wanted ? findModel(models, wanted) : undefined;
    if (preset) return { preset };
    return wanted ? { preset: main, fallbackReason: `There is no model "${wanted}".` } : { preset: main };
  }
  if (mode === "helper" && helper && !mayReadTurnsOf(main, helper))
    return {
      preset: main,
      fallbackReason: "The helper model doesn't run on this machine, as the chat does.",
    };
  const chosen = mode === "custom" ? custom : helper;
  if (chosen) return { preset: chosen };
  return { preset: main, fallbackReason: `No ${mode === "custom" ? "agent" : "helper"} model is set.` };
}

const usableProviders = ({ main, providers }: AgentModels): AvailableProvider[] =>
  providers.filter((provider) => (provider.apiKey || provider.isLocal) && mayReadTurnsOf(main, provider));

/** Returns the names of the models that the chat's model can choose for an agent. */
export const modelNames = (models: AgentModels): string[] =>
  usableProviders(models).flatMap((provider) => provider.models.map((model) => model.name));

function findModel(models: AgentModels, name: string): ModelPreset | undefined {
  for (const provider of usableProviders(models)) {
    const model = provider.models.find((model) => [model.name, model.id, model.displayName].includes(name));
    if (!model) continue;
    const { id, name: modelName, displayName, apiEndpoint, ...rest } = model;
    return {
      ...rest,
      provider_id: provider.id,
      model_id: id,
      name: displayName ?? modelName,
      displayName,
      provider: provider.name,
      model: modelName,
      apiEndpoint: apiEndpoint ?? provider.apiEndpoint,
      apiKey: provider.apiKey,
      isVantreProvider: provider.isVantreProvider,
      enableWebSearch: models.main.enableWebSearch,
    };
  }
  return undefined;
}
