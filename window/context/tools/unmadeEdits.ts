import type { ResponseContentItem, ToolEventContent } from "../../../contract";
import { eventsOf } from "./replySegments";
import { isToolResultError } from "./toolErrors";

const USER_CHOSE = "The user reviewed your changes in a diff viewer and chose which edits to keep.";

/** What the model reads when the user picked among the changes of its edit. */
export const reviewedEditResult = (filepath: string): string =>
  `Edit to "${filepath}" completed. ${USER_CHOSE} Respect the user's selections - do not attempt to re-apply any changes to this file.`;

export const isReviewedEditResult = (payload: ToolEventContent["payload"]): boolean =>
  [payload?.raw, payload?.result].some((text) => typeof text === "string" && text.includes(USER_CHOSE));

const endedOtherwise = ({ eventType, payload }: ToolEventContent): boolean =>
  eventType === "result" && (isToolResultError(payload) || isReviewedEditResult(payload));

/**
 * A reply holds every edit that was proposed. This tells those that weren't made as they stand there: a model
 * must not read them as done, and learns from the call's result what came of them.
 */
export function unmadeEditsIn(segments: readonly ResponseContentItem[]) {
  let callIds: Set<string> | undefined;
  return (segment: ResponseContentItem): boolean => {
    if (segment.type !== "file_edit" || !segment.content.toolCallId) return false;
    callIds ??= new Set(
      eventsOf(segments)
        .filter(endedOtherwise)
        .map(({ toolCallId }) => toolCallId),
    );
    return callIds.has(segment.content.toolCallId);
  };
}
