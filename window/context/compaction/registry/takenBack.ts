import {
  NAMES_CHANGED,
  PARTLY_TAKEN_BACK,
  PUT_BACK,
  splitNews,
  TAKEN_BACK,
  type ToolEventContent,
} from "../../../../contract";
import { remindersBefore } from "../../prompt/history/heldReminder";

/**
 * Reminders are notes that the program puts before a message's text, for the model. These functions read from
 * them which changes the user has reverted.
 */

const splitReminders = (words: string, modelText: string | undefined): string[] =>
  remindersBefore(words, modelText).split(/(?<=<\/system-reminder>)\n\n/);

const isOfReview = (reminder: string): boolean =>
  [TAKEN_BACK, PUT_BACK, PARTLY_TAKEN_BACK, NAMES_CHANGED].some((start) =>
    reminder.startsWith(`<system-reminder>\n${start}`),
  );

/** The reminders that the host sends only once: those about reverted changes and about background tasks. */
export const newsIn = (words: string, modelText?: string): string[] =>
  splitReminders(words, modelText).filter(
    (reminder) => isOfReview(reminder) || reminder.includes("\n<task-notification>\n"),
  );

/** The news that the model received together with a call's result. */
export const newsOfCall = ({ payload }: ToolEventContent): string[] =>
  newsIn("", `${splitNews(payload?.told ?? "")[1].trimStart()}\n\n`);

export function readReview(text: string): { path: string; isPutBack: boolean }[] {
  const lines = splitReminders("", text)
    .filter(isOfReview)
    .flatMap((reminder) => reminder.split("\n"));
  return lines.flatMap((line) => {
    const isPutBack = line.startsWith(PUT_BACK);
    if (!isPutBack && !line.startsWith(TAKEN_BACK)) return [];
    return [...line.matchAll(/`([^`]+)`/g)].map(([, path]) => ({ path, isPutBack }));
  });
}
