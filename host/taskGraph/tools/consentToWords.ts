import type { PermissionInfo, TaskDraft } from "../../../contract";

/**
 * The question before a running plan gets new task texts, since its agents carry them out with every permission. Its
 * type is that of routines, so that it's asked each time and never allowed for good.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
