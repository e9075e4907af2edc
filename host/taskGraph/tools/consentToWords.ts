import type { PermissionInfo, TaskDraft } from "../../../contract";

/**
 * The question before an agent gets new words. It may do anything, so these are as good as a command, and the user
 * approved only the old ones. It's asked like a routine, the other kind of work that goes on unattended: each time,
 * and never for good.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
