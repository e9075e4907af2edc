import { createNeeds } from "../core";
import type { CodeReference } from "../files";

export interface ComposerNeeds {
  /** From the shell: opens the built-in documentation. */
  openDocs(): void;
  /** From the task graphs: whether the chat has, or had, a task graph. */
  useHasTaskGraph(chatId: string): boolean;
  /** From the editor: the lines as it shows them, or undefined if the file has no unsaved changes. */
  unsavedTextOf(lines: CodeReference): string | undefined;
  /** From the studio. */
  useStudioProjects(): readonly { path: string; name: string }[];
}

export const { needs, connect: connectComposer } = createNeeds<ComposerNeeds>("composer");
