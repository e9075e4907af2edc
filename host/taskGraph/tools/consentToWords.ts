import type { PermissionInfo, TaskDraft } from "../../../contract";

/**
 * The request to approve new task texts in a plan that has begun. Its agents carry them out with every permission.
 * The type "routine" can't be allowed for good, so the user is asked each time.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
