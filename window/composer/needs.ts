import type { McpServer, Skill } from "../../contract";
import { createNeeds } from "../core";

export interface ComposerNeeds {
  /** From the settings of extensions: all skills, also those that are switched off. */
  useSkills(): readonly Skill[];
  getSkills(): readonly Skill[];
  /** reads the skills and follows them from now on */
  startSkills(): void;
  /** There are so many skills that the model searches them. */
  isSkillSearchMode(): boolean;
  useMcpServers(): Readonly<Record<string, McpServer>>;
  fetchMcpServers(): unknown;
  /** From the shell: the built-in documentation. */
  openDocs(): void;
  /** From the task graphs: whether the chat works on one, or has. */
  useHasTaskGraph(chatId: string): boolean;
  /** From the studio. */
  useStudioProjects(): readonly { path: string; name: string }[];
}

export const { needs, connect: connectComposer } = createNeeds<ComposerNeeds>("composer");
