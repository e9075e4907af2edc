import type { ReviewNews } from "../../../../contract";
import { remindersBefore } from "../../prompt/history/heldReminder";
import { toRegistryPath } from "./registryEntries";

/** What the model reads of the user's review, and what the list of written files learns from it. */

const TAKEN_BACK =
  "The user has taken back your changes to these files, which are again as they were before:";
const PUT_BACK = "The user has put your changes to these files back in place:";

const PARTLY_TAKEN_BACK =
  "The user has chosen which of your changes to these files stay, so read them again before you edit them:";

const listOf = (start: string, paths: readonly string[]): string =>
  paths.length ? `${start} ${paths.map((path) => `\`${path}\``).join(", ")}.` : "";

/** Those among a message's reminders that tell of a review: the host tells of each only once. */
export const reviewRemindersIn = (words: string, modelText?: string): string[] =>
  remindersBefore(words, modelText)
    .split(/(?<=<\/system-reminder>)\n\n/)
    .filter((reminder) =>
      [TAKEN_BACK, PUT_BACK, PARTLY_TAKEN_BACK].some((start) => reminder.includes(start)),
    );

/** Empty when there is nothing to tell. */
export function describeReview(news: readonly ReviewNews[], projectRoot: string): string {
  const paths = (fits: (one: ReviewNews) => boolean | undefined) =>
    news.filter(fits).map(({ filePath }) => toRegistryPath(filePath, projectRoot));
  const lines = [
    listOf(
      TAKEN_BACK,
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
  if (!text.startsWith("<system-reminder>")) return [];
  return text.split("\n").flatMap((line) => {
    const isPutBack = line.startsWith(PUT_BACK);
    if (!isPutBack && !line.startsWith(TAKEN_BACK)) return [];
    return [...line.matchAll(/`([^`]+)`/g)].map(([, path]) => ({ path, isPutBack }));
  });
}
