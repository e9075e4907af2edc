import { createNeeds } from "../core";

/** The templates that requests are written from. */
export interface PromptTemplates {
  main: string;
  file_selection_prompt: string;
}

export interface ModelsNeeds {
  /** From the context room. */
  promptTemplates(): PromptTemplates;
}

export const { needs, connect: connectModels } = createNeeds<ModelsNeeds>("models");
