import type { PermissionInfo, TaskDraft } from "../../../contract";

/** Asks the user to approve new task texts, since the plan's agents carry them out with every permission. */
export const consentToWords = (words: string): PermissionInfo => ({
  // Requests of this type can't be allowed for good, so the user is asked each time.
  type: "routine",
  description: `Agents of the plan will carry this out with every permission:\n\n${words}`,
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
