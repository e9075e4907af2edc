import { type AssistantMessageData, isRecord, type ResponseContentItem } from "../../../contract";
import {
  extractProviderErrorMessage,
  isConnectionErrorText,
  isContextWindowExceededError,
  isRegionBlockedError,
  isRequestTooLargeError,
  splitAttemptsSuffix,
  statusCodeInText,
} from "../../context";
import { isCommandOutcome } from "../../engine";

export function shownCost({
  cost,
  discardedCost = 0,
}: Pick<AssistantMessageData, "cost" | "discardedCost">): number | undefined {
  const amount = cost?.amount;
  return typeof amount === "number" || discardedCost > 0 ? (amount ?? 0) + discardedCost : undefined;
}

export function shownTokens({
  usage,
  discardedTokens,
}: Pick<AssistantMessageData, "usage" | "discardedTokens">): { input: number; output: number } | undefined {
  if (!usage && !discardedTokens) return undefined;
  const sum = (field: "promptTokens" | "completionTokens") =>
    (usage?.[field] ?? 0) + (discardedTokens?.[field] ?? 0);
  return { input: sum("promptTokens"), output: sum("completionTokens") };
}

/** Whether a call in the reply still waits for the user. */
export const hasPendingPermissionInContent = (items: readonly ResponseContentItem[]): boolean =>
  items.some(({ type, content }: { type: string; content: unknown }) => {
    if (!isRecord(content)) return false;
    if (type === "tool_event") {
      const payload = isRecord(content.payload) ? content.payload : {};
      return (
        content.state === "pending_permission" ||
        content.permissionRequired === true ||
        payload.permissionRequired === true ||
        Boolean(payload.permissionInfo)
      );
    }
    if (type !== "agent_question" && type !== "question") return false;
    return content.answered !== true && !content.response;
  });

/** Whether the model had begun to reply before it failed. Its thoughts count too. */
export const hasPartialResponse = (items: readonly ResponseContentItem[]): boolean =>
  items.some((item) => {
    if (item.type === "raw_text") return String(item.content).trim() !== "";
    if (item.type === "code_block") return item.content.text.trim() !== "";
    return true;
  });

/** Whether the text is the program's own error, and not a provider's. */
const isOwnNotice = (text: string): boolean =>
  /^(?:Response timed out|API key invalid for)/.test(text) || /model preset/i.test(text);

/** Whether the hosted service refused because the account has no credit left. */
export function isBillingNotice(errorText: string | undefined, providerName: string | undefined): boolean {
  if (!errorText || isOwnNotice(errorText) || providerName?.trim().toLowerCase() !== "vantre") return false;
  const { message } = splitAttemptsSuffix(errorText);
  const isExplained =
    isContextWindowExceededError(message) ||
    isRegionBlockedError(message) ||
    isConnectionErrorText(message) ||
    isRequestTooLargeError(message) ||
    Boolean(extractProviderErrorMessage(errorText));
  return statusCodeInText(message) === "402" && !isExplained;
}

/** Whether the conversation was too long for the model. */
export function isContextOverflowNotice(errorText: string | undefined): boolean {
  if (!errorText || isOwnNotice(errorText)) return false;
  const { message } = splitAttemptsSuffix(errorText);
  return statusCodeInText(message) !== "429" && isContextWindowExceededError(message);
}

/** Whether the reply only reports what a slash command did, without any text of a model. */
export const isNoteOnly = ({ responseContent = [], stopReason }: AssistantMessageData): boolean =>
  stopReason === "response_finish" && responseContent.length > 0 && responseContent.every(isCommandOutcome);
