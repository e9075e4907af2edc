import { createNeeds } from "../core";

export interface ComposerNeeds {
  /** From the shell: opens the built-in documentation. */
  openDocs(): void;
  /** From the task graphs: whether the chat has, or had, a task graph. */
  useHasTaskGraph(chatId: string): boolean;
  /** From the studio. */
  useStudioProjects(): readonly { path: string; name: string }[];
}

export const { needs, connect: connectComposer } = createNeeds<ComposerNeeds>("composer");
