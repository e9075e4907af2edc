/*
 * Gives a reply the permission requests of its chat, together with a handler that sends the user's
 * answers. Requests come from the shared store, and a question mirrored from another device is
 * added to them. Two effects keep things tidy: one finishes an edit that the user has reviewed,
 * the other removes requests whose calls have ended.
 */
import { useEffect, useMemo } from "react";
import type { ResponseContentItem } from "../../../contract";
import { useRemoteSessionStore } from "../../context";
import { toolCallIdOf } from "../../engine";
import { useChatField } from "../chatContext/chatSelectors";
import type { PermissionContext } from "../tools/toolViewModel";
import { answerPermission } from "./answerPermission";
import {
  dropRequests,
  NO_PERMISSIONS,
  permissionRequestKey,
  permissionsOf,
  usePermissionStore,
} from "./permissionStore";
import { finishReviewedEdit } from "./reviewedEdit";

interface PermissionInputs {
  sessionId: string;
  messageId: string;
  responseContent: readonly ResponseContentItem[];
}

const isOpenCall = (item: ResponseContentItem): boolean =>
  item.type === "tool_event" && item.content.eventType === "call";

export function usePermissionRequests({
  sessionId,
  messageId,
  responseContent,
}: PermissionInputs): PermissionContext {
  // A reply whose calls have all ended doesn't subscribe to requests.
  const hasOpenCalls = useMemo(() => responseContent.some(isOpenCall), [responseContent]);
  // The shared constant is the same object each time, so changes in the store don't render a
  // finished reply again.
  const { requests, responded } = usePermissionStore(({ byChat }) =>
    hasOpenCalls ? (byChat.get(sessionId) ?? NO_PERMISSIONS) : NO_PERMISSIONS,
  );
  const mirrored = useRemoteSessionStore(({ bySession }) =>
    hasOpenCalls ? bySession[sessionId]?.permission : undefined,
  );
  const reviewed = useChatField(sessionId, "pendingAutoFinalize");

  useEffect(() => {
    // Replies with another message id may call this too; it returns early for them.
    if (reviewed) void finishReviewedEdit(sessionId, messageId);
  }, [reviewed, sessionId, messageId]);
  useEffect(() => forgetFinishedCalls(sessionId, responseContent), [sessionId, responseContent]);

  return useMemo(() => {
    const key = mirrored?.permissionInfo?.type === "question" ? permissionRequestKey(mirrored) : undefined;
    // A request held here, or already answered here, takes precedence over the mirrored one.
    const isNews = mirrored && key && !requests.has(key) && !responded.has(key);
    return {
      // A question of a turn on another device can be answered here too.
      permissionRequests: isNews ? new Map(requests).set(key, mirrored) : requests,
      respondedPermissions: responded,
      createToolPermissionHandler:
        (callKey) =>
        (approved, saveToChat, denialReason, commandScope, userAnswer, userAnswers, customResult) =>
          void answerPermission(sessionId, callKey, {
            approved,
            saveToChat,
            denialReason,
            commandScope,
            userAnswer,
            userAnswers,
            customResult,
          }),
    };
  }, [sessionId, requests, responded, mirrored]);
}

/** Removes the requests of calls that already have a result. */
function forgetFinishedCalls(chatId: string, items: readonly ResponseContentItem[]): void {
  // Read from the store directly, since the hook sees an empty map once no call is open.
  const { requests } = permissionsOf(chatId);
  if (requests.size === 0) return;
  const finished = items.flatMap((item) =>
    item.type === "tool_event" && item.content.eventType === "result"
      ? (toolCallIdOf(item.content) ?? [])
      : [],
  );
  // With no matching key the list is empty and the store stays untouched.
  dropRequests(
    chatId,
    finished.filter((key) => requests.has(key)),
  );
}
