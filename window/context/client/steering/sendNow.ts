import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { needs } from "../../needs";
import { pendingPermissions } from "./pendingPermissions";
import { getQueuedMessages } from "./queue";
import { dispatchSteers } from "./steer";

/** Sends waiting messages at once. They interrupt the running turn, or replace it if it can't take them. */
export async function sendQueuedNow(chatId: string, queueIds: readonly string[]): Promise<boolean> {
  const [first, ...rest] = queueIds;
  if (!first) return false;
  const hasQuestion = pendingPermissions.hasQuestion(chatId);
  const { requestId, queueIds: sent } = await dispatchSteers(chatId, queueIds);
  if (hasQuestion && sent.length > 0) {
    // The messages answer the agent's question, so it reads them at once without an interruption.
    await needs.answerInMessage(chatId);
    return true;
  }
  if (requestId && sent.length > 0) {
    try {
      await window.hostAPI.flushUserInjection(requestId, sent);
    } catch (error) {
      logger.warn(
        LogCategory.CHAT,
        "[sendQueuedNow] flushUserInjection failed — steer still lands at the next safe point: {}",
        String(error),
      );
    }
    return true;
  }
  const { remoteSession } = window.hostAPI;
  const turnToken = useChatStore.getState().getChatStateBySession(chatId)?.turnToken;
  if (turnToken && (await remoteSession.moveQueuedNext(chatId, first, turnToken))) {
    await needs.abortSessionWorkflow(chatId, { keepBackgroundTasks: true });
    return true;
  }
  return (await remoteSession.sendQueuedNow(chatId, first, rest)) ?? false;
}

export const sendAllQueuedNow = (chatId: string): Promise<boolean> =>
  sendQueuedNow(
    chatId,
    getQueuedMessages(chatId).map(({ queueId }) => queueId),
  );
