import { createNeeds } from "../core";

/** The templates for the texts of requests. */
export interface PromptTemplates {
  main: string;
  file_selection_prompt: string;
}

export interface ModelsNeeds {
  promptTemplates(): PromptTemplates;
}

export const { needs, connect: connectModels } = createNeeds<ModelsNeeds>("models");
