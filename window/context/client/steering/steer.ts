import type { ContentBlock } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { attachmentToContentBlocks } from "../../prompt/attachments/attachmentBlocks";
import { imageDataUrlToBlock } from "../../prompt/attachments/imageBlocks";
import { withReminders } from "../../reminders";
import { pendingInjections } from "./pendingInjections";
import { pendingPermissions } from "./pendingPermissions";
import { findSteerableRequestId, isQueuedMessageInFlight } from "./queue";
import { queuedDrafts } from "./queuedDrafts";
import { useQueueMarksStore } from "./queueMarksStore";
import type { SteerablePayload } from "./types";

export interface Dispatch {
  requestId?: string;
  /** the waiting messages that are on their way now */
  queueIds: string[];
}

/** A question is open: what the user sends now may be meant for the time after it. */
const findTarget = (chatId: string): string | undefined =>
  pendingPermissions.hasPending(chatId) ? undefined : findSteerableRequestId(chatId);

/**
 * Sends waiting messages into the running request. One that can't go stays in the queue and gets its own
 * turn. `isAgain`: they were on their way before and were called back together with another.
 */
export async function dispatchSteers(
  chatId: string,
  queueIds: readonly string[],
  isAgain = false,
): Promise<Dispatch> {
  const requestId = findTarget(chatId);
  const sent: string[] = [];
  for (const queueId of requestId ? queueIds : []) {
    const isInFlight = isAgain ? pendingInjections.hasLiveEntryForMessage : isQueuedMessageInFlight;
    const isSettling = !isAgain && pendingInjections.hasEntryForMessage(chatId, queueId);
    if (isInFlight(chatId, queueId)) sent.push(queueId);
    else if (!isSettling && requestId && (await inject(chatId, requestId, queueId))) sent.push(queueId);
  }
  return { requestId, queueIds: sent };
}

async function inject(chatId: string, requestId: string, queueId: string): Promise<boolean> {
  const payload = queuedDrafts.get(queueId)?.steerable;
  if (!payload) return false;
  const { mark, unmark } = useQueueMarksStore.getState();
  let removeEntry: (() => void) | undefined;
  mark([queueId]);
  try {
    const injectionId = crypto.randomUUID();
    const modelText = await tellNews(chatId, injectionId, payload.text);
    const blocks = await buildBlocks(chatId, { ...payload, text: modelText });
    const isUnchanged =
      queuedDrafts.get(queueId)?.steerable === payload && findSteerableRequestId(chatId) === requestId;
    if (!isUnchanged) {
      unmark([queueId]);
      return false;
    }
    removeEntry = pendingInjections.add({
      injectionId,
      requestId,
      sessionId: chatId,
      messageIds: [queueId],
      payload,
      modelText,
    });
    await window.hostAPI.injectUserMessage(requestId, payload.text, blocks, injectionId);
    return true;
  } catch (error) {
    removeEntry?.();
    unmark([queueId]);
    logger.error(
      LogCategory.CHAT,
      "[steerQueuedIntoTurn] dispatch failed — message stays cued for after the turn: {} {}",
      chatId,
      error instanceof Error ? error.message : String(error),
    );
    return false;
  }
}

/** Files may have been taken back, or the mode changed, since the turn began. */
function tellNews(chatId: string, injectionId: string, text: string): Promise<string> {
  const { getSessionProject, getBranchMessages, getChatStateBySession } = useChatStore.getState();
  const turn = { chatId, turnToken: injectionId };
  const mode = getChatStateBySession(chatId)?.permissionMode;
  return withReminders(turn, getSessionProject(chatId) ?? "", text, getBranchMessages(chatId), mode);
}

async function buildBlocks(
  chatId: string,
  { text, images, attachments }: SteerablePayload,
): Promise<ContentBlock[]> {
  const projectPath = useChatStore.getState().getSessionProject(chatId) ?? "";
  const files = await Promise.all(
    attachments.map((file) => attachmentToContentBlocks(file, projectPath, chatId)),
  );
  return [
    ...(text ? [{ type: "text" as const, text }] : []),
    ...images.map(imageDataUrlToBlock),
    ...files.flat(),
  ];
}

export const steerQueuedIntoTurn = async (chatId: string, queueIds: readonly string[]): Promise<string[]> =>
  (await dispatchSteers(chatId, queueIds)).queueIds;

/** Messages that were called back only because another of the same request was. */
export async function resteerRetractedSurvivors(chatId: string, queueIds: readonly string[]): Promise<void> {
  const { queueIds: sent } = await dispatchSteers(chatId, queueIds, true);
  useQueueMarksStore.getState().unmark(queueIds.filter((id) => !sent.includes(id)));
}
