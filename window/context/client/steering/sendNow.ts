import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { needs } from "../../needs";
import { pendingPermissions } from "./pendingPermissions";
import { getQueuedMessages } from "./queue";
import { dispatchSteers } from "./steer";

/**
 * Sends waiting messages at once. They interrupt the running turn, or replace it if it can't take them. If the agent is
 * asking a question, they are the answer.
 */
export async function sendQueuedNow(chatId: string, queueIds: readonly string[]): Promise<boolean> {
  const [first, ...rest] = queueIds;
  if (!first) return false;
  const { remoteSession } = window.hostAPI;
  const hasQuestion = pendingPermissions.hasQuestion(chatId);
  const { requestId, queueIds: sent } = await dispatchSteers(chatId, queueIds);
  if (requestId && sent.length > 0) {
    // An agent whose question is answered reads the messages at once, so nothing is interrupted.
    await (hasQuestion ? needs.answerInMessage(chatId, false) : interrupt(requestId, sent));
    return true;
  }
  const turnToken = useChatStore.getState().getChatStateBySession(chatId)?.turnToken;
  const isNext = turnToken && (await remoteSession.moveQueuedNext(chatId, first, turnToken));
  if (hasQuestion) await needs.answerInMessage(chatId, true);
  if (!isNext) return (await remoteSession.sendQueuedNow(chatId, first, rest)) ?? false;
  await needs.abortSessionWorkflow(chatId, { keepBackgroundTasks: true });
  return true;
}

async function interrupt(requestId: string, sent: string[]): Promise<void> {
  try {
    await window.hostAPI.flushUserInjection(requestId, sent);
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      "[sendQueuedNow] flushUserInjection failed — steer still lands at the next safe point: {}",
      String(error),
    );
  }
}

export const sendAllQueuedNow = (chatId: string): Promise<boolean> =>
  sendQueuedNow(
    chatId,
    getQueuedMessages(chatId).map(({ queueId }) => queueId),
  );
