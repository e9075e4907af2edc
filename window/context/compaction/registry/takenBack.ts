import type { ReviewNews } from "../../../../contract";
import { remindersBefore } from "../../prompt/history/heldReminder";
import { toRegistryPath } from "./registryEntries";

/** What the model reads of the user's review, and what the list of written files learns from it. */

const TAKEN_BACK = "The user has taken back your changes to these files";
const PUT_BACK = "The user has put your changes to these files back in place:";

const PARTLY_TAKEN_BACK =
  "The user has chosen which of your changes to these files stay, so read them again before you edit them:";

const listOf = (start: string, paths: readonly string[]): string =>
  paths.length ? `${start} ${paths.map((path) => `\`${path}\``).join(", ")}.` : "";

const splitReminders = (words: string, modelText: string | undefined): string[] =>
  remindersBefore(words, modelText).split(/(?<=<\/system-reminder>)\n\n/);

const isOfReview = (reminder: string): boolean =>
  [TAKEN_BACK, PUT_BACK, PARTLY_TAKEN_BACK].some((start) =>
    reminder.startsWith(`<system-reminder>\n${start}`),
  );

/** Those among a message's reminders that the host gives only once: of the review, and of background tasks. */
export const newsIn = (words: string, modelText?: string): string[] =>
  splitReminders(words, modelText).filter(
    (reminder) => isOfReview(reminder) || reminder.includes("\n<task-notification>\n"),
  );

/** Empty when there is nothing to tell. */
export function describeReview(news: readonly ReviewNews[], projectRoot: string): string {
  const paths = (fits: (one: ReviewNews) => boolean | undefined) =>
    news.filter(fits).map(({ filePath }) => toRegistryPath(filePath, projectRoot));
  const lines = [
    listOf(
      `${TAKEN_BACK}. Read them again before you rely on them:`,
      paths(({ isPutBack, isPartial }) => !isPutBack && !isPartial),
    ),
    listOf(
      PUT_BACK,
      paths(({ isPutBack }) => isPutBack),
    ),
    listOf(
      PARTLY_TAKEN_BACK,
      paths(({ isPartial }) => isPartial),
    ),
  ].filter(Boolean);
  return lines.length ? ["<system-reminder>", ...lines, "</system-reminder>"].join("\n") : "";
}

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
