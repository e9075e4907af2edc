import type { ContentBlock } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { attachmentToContentBlocks } from "../../prompt/attachments/attachmentBlocks";
import { imageDataUrlToBlock } from "../../prompt/attachments/imageBlocks";
import { withReminders } from "../../reminders";
import { pendingPermissions } from "./pendingPermissions";
import { findSteerableRequestId, getQueuedMessages, type SteerablePayload, sentMessages } from "./queue";

/** A message that was sent into a running request. The host reports when the model has read it. */
export interface SteeredMessage {
  id: string;
  requestId: string;
  payload: SteerablePayload;
  /** the text with the reminders that the model must read before it */
  modelText: string;
  isHandedOver: Promise<boolean>;
}

const steered = new Map<string, SteeredMessage>();

/** Removes and returns the messages that the model has read: those in `ids`, or else all of the request. */
export function takeAppliedInjections(requestId: string, ids?: readonly string[]): SteeredMessage[] {
  const ofRequest = [...steered.values()].filter((message) => message.requestId === requestId);
  const taken = ids ? ids.flatMap((id) => ofRequest.find((message) => message.id === id) ?? []) : ofRequest;
  for (const { id } of taken) steered.delete(id);
  return taken;
}

/** Forgets the messages that the model hasn't read when its request ended. The host gives them their own turn. */
export const releaseUnappliedSteers = (requestId: string): void => void takeAppliedInjections(requestId);

interface Dispatch {
  requestId?: string;
  /** the messages that are being sent into the request */
  queueIds: string[];
}

/** No message counts as consent, so while a call needs that, messages wait too. */
const findTarget = (chatId: string): string | undefined =>
  pendingPermissions.asksConsent(chatId) ? undefined : findSteerableRequestId(chatId);

/**
 * Sends waiting messages into the running request. A message that can't be sent stays in the queue for its own turn.
 */
export async function dispatchSteers(chatId: string, queueIds: readonly string[]): Promise<Dispatch> {
  const requestId = findTarget(chatId);
  const sent: string[] = [];
  for (const queueId of requestId ? queueIds : [])
    if (requestId && (await inject(chatId, requestId, queueId))) sent.push(queueId);
  return { requestId, queueIds: sent };
}

export const steerQueuedIntoTurn = async (chatId: string, queueIds: readonly string[]): Promise<string[]> =>
  (await dispatchSteers(chatId, queueIds)).queueIds;

/** Sends messages in their order. If one needs its own turn, all later ones wait. */
export function steerInOrder(chatId: string, newest?: string): Promise<string[]> {
  const waiting = new Set(
    getQueuedMessages(chatId).flatMap(({ queueId, isHeld }) => (isHeld ? [] : queueId)),
  );
  if (newest) waiting.add(newest);
  const queue = [...waiting];
  const blocked = queue.findIndex((queueId) => !sentMessages.get(queueId)?.steerable);
  return steerQueuedIntoTurn(chatId, blocked < 0 ? queue : queue.slice(0, blocked));
}

function inject(chatId: string, requestId: string, id: string): Promise<boolean> {
  const known = steered.get(id);
  if (known?.requestId === requestId) return known.isHandedOver;
  const payload = sentMessages.get(id)?.steerable;
  if (!payload) return Promise.resolve(false);
  const message = { id, requestId, payload, modelText: payload.text, isHandedOver: Promise.resolve(false) };
  steered.set(id, message);
  message.isHandedOver = handOver(chatId, message).catch((error) => {
    logger.error(
      LogCategory.CHAT,
      "[steerQueuedIntoTurn] dispatch failed — message stays cued for after the turn: {} {}",
      chatId,
      error instanceof Error ? error.message : String(error),
    );
    return false;
  });
  void message.isHandedOver.then((isThere) => isThere || steered.delete(id));
  return message.isHandedOver;
}

async function handOver(chatId: string, message: SteeredMessage): Promise<boolean> {
  const { id, requestId, payload } = message;
  message.modelText = await tellNews(chatId, id, payload.text);
  const blocks = await buildBlocks(chatId, { ...payload, text: message.modelText });
  if (!sentMessages.has(id) || findSteerableRequestId(chatId) !== requestId) return false;
  await window.hostAPI.injectUserMessage(requestId, payload.text, blocks, id);
  // The user may have taken the message back while it was being sent.
  if (!sentMessages.has(id)) await window.hostAPI.cancelUserInjection(requestId, id);
  return true;
}

/** Adds reminders of changes since the turn began, such as reverted files or another permission mode. */
function tellNews(chatId: string, turnToken: string, text: string): Promise<string> {
  const { getSessionProject, getBranchMessages, getChatStateBySession } = useChatStore.getState();
  const mode = getChatStateBySession(chatId)?.permissionMode;
  return withReminders(
    { chatId, turnToken },
    getSessionProject(chatId) ?? "",
    text,
    getBranchMessages(chatId),
    mode,
  );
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
