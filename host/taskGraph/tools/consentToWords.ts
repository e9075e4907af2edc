import type { PermissionInfo, TaskDraft } from "../../../contract";

/**
 * Asks the user to approve new task texts in a plan that has begun, since its agents carry them out with every
 * permission. The type "routine" makes sure that the user is asked each time: such a request can't be allowed for good.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
