/*
 * Builds the reminder texts that tell a model about ended tasks, changed modes and reviewed files,
 * and splits such reminders off a tool's result again. Each builder returns one
 * `<system-reminder>` block, and describeReview returns an empty text when there is nothing to
 * tell. splitNews recognises the blocks by their exact tags and the blank line before them, so
 * builders and splitter must agree on that form. Nothing here keeps state.
 */
import type { TaskNotification } from "./agent";
import { escapeMarkup } from "./escapeMarkup";
import type { NameNews, ReviewNews } from "./fileChanges";
import { truncateMiddle } from "./truncateMiddle";

/** Reminders that tell a model what has happened outside its own work. */

const textOf = (value: unknown): string => (typeof value === "string" ? value : JSON.stringify(value));

/** Describes a background task that ended or needs input. `most` limits the characters of its result. */
export function describeTaskNews(notification: TaskNotification, most: number): string {
  // Only missing fields take these defaults. Without an outcome the task counts as completed.
  const { taskId, type, outcome = "completed", summary = "", result, metadata = {} } = notification;
  const needsInput = type === "agent_needs_input";
  // Gives a list of one line or none, so that spreading it leaves absent values out. The number 0
  // isn't absent: an exit code of 0 is still told.
  const element = (name: string, value: unknown) =>
    value === undefined || value === null || value === ""
      ? []
      : [`  <${name}>${escapeMarkup(textOf(value))}</${name}>`];
  const { exitCode, durationMs, tokenCount, toolUseCount } = metadata;
  // The result is shortened before it's escaped, so `most` counts its own characters and the cut
  // can't split an escape. A duration of 1500 ms reads "1.5s".
  return [
    "<system-reminder>",
    needsInput ? "A background task needs your input:" : `A background task ${outcome}:`,
    "<task-notification>",
    `  <task-id>${escapeMarkup(taskId)}</task-id>`,
    `  <type>${escapeMarkup(type)}</type>`,
    `  <status>${needsInput ? "needs-input" : outcome}</status>`,
    `  <summary>${escapeMarkup(summary)}</summary>`,
    ...element("result", truncateMiddle(textOf(result ?? ""), most)),
    ...element("exit-code", exitCode),
    ...element("duration", durationMs === undefined ? undefined : `${(durationMs / 1000).toFixed(1)}s`),
    ...element("token-count", tokenCount),
    ...element("tool-use-count", toolUseCount),
    "</task-notification>",
    "</system-reminder>",
  ].join("\n");
}

const REMINDER_END = "</system-reminder>";

/**
 * Separates a tool's result from the reminders after it. The reminders must stay when the result is removed, since they
 * aren't repeated.
 */
export function splitNews(text: string): [result: string, news: string] {
  // `end` is where the reminders found so far begin; it moves towards the front by one reminder
  // per pass.
  let end = text.length;
  while (text.endsWith(REMINDER_END, end)) {
    // The search starts at the closing tag and goes backwards, so it finds the nearest opening.
    // The blank line is part of the match and goes with the reminder.
    const start = text.lastIndexOf("\n\n<system-reminder>\n", end - REMINDER_END.length);
    // Without an opening the text belongs to the result. Taking -1 as the end would make `slice`
    // cut off the last character.
    if (start < 0) break;
    end = start;
  }
  // Joined again, the two parts give exactly the text that came in.
  return [text.slice(0, end), text.slice(end)];
}

/** Tells the model what the chat's new permission mode allows. `name` is the label of the read-only mode. */
export const describeMode = (isReadOnly: boolean, name?: string): string =>
  [
    "<system-reminder>",
    "How much you may do is up to the permission mode. The user chooses it below the message field, and for a routine's runs on the routine's page.",
    isReadOnly
      ? `${name ? `It is "${name}" now` : "The user has changed it"}: you can read, but neither write files nor run commands, and have no tools for that. Where the task needs them, call FailRun if you have it, or else tell the user to choose another mode.`
      : "It lets you write files and run commands again.",
    "</system-reminder>",
  ].join("\n");

/**
 * Has no closing punctuation, because describeReview continues the sentence in two ways.
 */
export const TAKEN_BACK = "The user has taken back your changes to these files";
export const PUT_BACK = "The user has put your changes to these files back in place:";
export const PARTLY_TAKEN_BACK =
  "The user has chosen which of your changes to these files stay, so read them again before you edit them:";
export const NAMES_CHANGED = "The user's review has changed these names:";

/**
 * An empty list gives an empty text, which describeReview filters out.
 */
const listOf = (start: string, paths: readonly string[]): string =>
  paths.length ? `${start} ${paths.map((path) => `\`${path}\``).join(", ")}.` : "";

const isNameNews = (one: ReviewNews | NameNews): one is NameNews => "formerPath" in one;

/** Describes what the user's review did to files. Returns an empty text if there is nothing to tell. */
export function describeReview(
  news: readonly (ReviewNews | NameNews)[],
  labelOf: (path: string) => string,
): string {
  // Keeps the order of the news and skips renames. A flag that is missing counts as false.
  const paths = (fits: (one: ReviewNews) => boolean | undefined) =>
    news.flatMap((one) => (!isNameNews(one) && fits(one) ? labelOf(one.filePath) : []));
  const names = news
    .filter(isNameNews)
    .map(({ formerPath, filePath }) => `\`${labelOf(formerPath)}\` is called \`${labelOf(filePath)}\` now`);
  // Being taken back has no flag of its own: it's what remains if neither other flag is set.
  const isTakenBack = ({ isPutBack, isPartial }: ReviewNews) => !isPutBack && !isPartial;
  // Files that are gone get their own line, since the model can't read them again.
  const lines = [
    listOf(
      `${TAKEN_BACK}. Read them again before you rely on them:`,
      paths((one) => isTakenBack(one) && !one.isGone),
    ),
    listOf(
      `${TAKEN_BACK}, which don't exist any more:`,
      paths((one) => isTakenBack(one) && one.isGone),
    ),
    listOf(
      PUT_BACK,
      paths(({ isPutBack }) => isPutBack),
    ),
    listOf(
      PARTLY_TAKEN_BACK,
      paths(({ isPartial }) => isPartial),
    ),
    names.length ? `${NAMES_CHANGED} ${names.join(", ")}.` : "",
  ].filter(Boolean);
  // Without this check, news with nothing to tell would still produce an empty reminder.
  return lines.length ? ["<system-reminder>", ...lines, "</system-reminder>"].join("\n") : "";
}
