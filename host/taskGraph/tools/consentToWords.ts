import type { PermissionInfo, TaskDraft } from "../../../contract";

/**
 * New words for an agent that may do anything are as good as a command, and the user approved only the old ones.
 * Asked like a routine, the other kind of work that goes on unattended: each time, and never for good.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
