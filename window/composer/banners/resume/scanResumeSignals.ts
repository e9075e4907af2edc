/*
 * Searches a chat from its end for the latest plan link, pull request link, implement command and
 * review command. Commands count only in user messages and links only in the others, so a link
 * pasted by the user isn't taken for a result. Positions are kept with the findings, because the
 * caller judges by their order what is still open.
 */
import {
  type AssistantMessageData,
  type ChatMessage,
  issueNumberFromPlanSlug,
  type UserMessageData,
} from "../../../../contract";
import { isCompactMessage, isUserMessage } from "../../../chat";

/** Matches the page of a plan, but not files or folders below it. */
const PLAN_URL_PATTERN =
  /\bhttps:\/\/[a-z\d-]+\.github\.io\/[a-z\d-]+-plans\/plans\/([\w-]+)(?![\w-]|\.\w|\/[\w-])\/?/i;
/**
 * Ends after the number, so a link to ".../pull/7/files" gives ".../pull/7".
 */
const PR_URL_PATTERN = /\bhttps:\/\/github\.com\/[\w.-]+\/[\w.-]+\/pull\/\d+/i;
/**
 * The command must open the message and end at a space or at the end of the text: "/fix 12"
 * matches, "/fixture" doesn't.
 */
const IMPLEMENT_COMMAND_PATTERN = /^\s*\/(?:implement|fix)(?:\s|$)/i;
const REVIEW_COMMAND_PATTERN = /^\s*\/(?:review|code-review|code-review-stage-\d+)(?:\s|$)/i;

/** The latest links and commands in a chat. Indices refer to its messages. */
export interface ResumeSignals {
  /** ends with "/" */
  lastPlanUrl: string | null;
  lastPlanIssueNumber: number | null;
  lastPrUrl: string | null;
  lastPrUrlIndex: number | null;
  lastReviewIndex: number | null;
  lastImplementIndex: number | null;
}

const withTrailingSlash = (url: string): string => (url.endsWith("/") ? url : `${url}/`);

/**
 * Compact messages give an empty text, which the scan skips. A user message may have several
 * variants: the default one counts, or else the first. Of an answer, only the raw text segments
 * are read.
 */
export function resumeMessageText(message: ChatMessage): string {
  if (isCompactMessage(message)) return "";
  if (isUserMessage(message)) {
    const variants = Object.values((message.messageData as UserMessageData).variants ?? {});
    return (variants.find(({ isDefault }) => isDefault) ?? variants[0])?.text ?? "";
  }
  return ((message.messageData as AssistantMessageData).responseContent ?? [])
    .flatMap((segment) => (segment.type === "raw_text" ? segment.content : []))
    .join("\n");
}

export function scanResumeSignals(messages: readonly ChatMessage[]): ResumeSignals {
  const found: ResumeSignals = {
    lastPlanUrl: null,
    lastPlanIssueNumber: null,
    lastPrUrl: null,
    lastPrUrlIndex: null,
    lastReviewIndex: null,
    lastImplementIndex: null,
  };
  // Going backwards, the first find is the latest, and ??= keeps it from being replaced by older
  // ones. Position 0 is kept too, as it isn't null.
  for (let index = messages.length - 1; index >= 0; index--) {
    const text = resumeMessageText(messages[index]);
    if (!text) continue;
    if (isUserMessage(messages[index])) {
      if (IMPLEMENT_COMMAND_PATTERN.test(text)) found.lastImplementIndex ??= index;
      if (REVIEW_COMMAND_PATTERN.test(text)) found.lastReviewIndex ??= index;
    } else {
      // Once a link is known, or if nothing matches, the empty array leaves prUrl undefined. If a
      // message holds several links, its first one is taken.
      const [prUrl] = (found.lastPrUrl === null && PR_URL_PATTERN.exec(text)) || [];
      if (prUrl) Object.assign(found, { lastPrUrl: prUrl, lastPrUrlIndex: index });
      const [planUrl, slug] = (found.lastPlanUrl === null && PLAN_URL_PATTERN.exec(text)) || [];
      if (planUrl) {
        // Links with and without the final slash become the same URL.
        found.lastPlanUrl = withTrailingSlash(planUrl);
        found.lastPlanIssueNumber = issueNumberFromPlanSlug(slug);
      }
    }
    const { lastPlanUrl, lastPrUrl, lastReviewIndex, lastImplementIndex } = found;
    // Stops early once all four are found. A chat without a review command, for example, is read
    // to its beginning.
    if (lastPlanUrl && lastPrUrl && lastReviewIndex !== null && lastImplementIndex !== null) break;
  }
  return found;
}
