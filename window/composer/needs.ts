import { createNeeds } from "../core";

export interface ComposerNeeds {
  /** From the shell: the built-in documentation. */
  openDocs(): void;
  /** From the task graphs: whether the chat works on one, or has. */
  useHasTaskGraph(chatId: string): boolean;
  /** From the studio. */
  useStudioProjects(): readonly { path: string; name: string }[];
}

export const { needs, connect: connectComposer } = createNeeds<ComposerNeeds>("composer");
