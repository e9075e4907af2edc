import { hostText, type PermissionInfo, type TaskDraft } from "../../../contract";

/**
 * A plan's agents carry out its tasks without asking for any permission. So when a model adds or rewrites a task, the
 * user must approve the text first. This makes the question for the user. `words` is the text.
 */
export const consentToWords = (words: string): PermissionInfo => ({
  // The user can't choose "always allow" for this type of question, so every new text is asked about.
  type: "routine",
  description: hostText("addToPlan", { words }),
  destructive: true,
});

export const spellTasks = (drafts: TaskDraft[]): string =>
  drafts.map(({ title, description }) => `${title}: ${description}`).join("\n\n");
