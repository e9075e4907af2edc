import type { ContentBlock } from "../../../../contract";
import { useChatStore } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { attachmentToContentBlocks } from "../../prompt/attachments/attachmentBlocks";
import { imageDataUrlToBlock } from "../../prompt/attachments/imageBlocks";
import { withReminders } from "../../reminders";
import { pendingPermissions } from "./pendingPermissions";
import { findSteerableRequestId, getQueuedMessages, type SteerablePayload, sentMessages } from "./queue";

/** A message that a running request was handed. The host says when the model has it. */
export interface SteeredMessage {
  id: string;
  requestId: string;
  payload: SteerablePayload;
  /** the text with what the model must know before it */
  modelText: string;
  isHandedOver: Promise<boolean>;
}

const steered = new Map<string, SteeredMessage>();

/** What the model of the request was given now, in that order. A receipt without ids means all. */
export function takeAppliedInjections(requestId: string, ids?: readonly string[]): SteeredMessage[] {
  const ofRequest = [...steered.values()].filter((message) => message.requestId === requestId);
  const taken = ids ? ids.flatMap((id) => ofRequest.find((message) => message.id === id) ?? []) : ofRequest;
  for (const { id } of taken) steered.delete(id);
  return taken;
}

/** The request has ended. The host has what it didn't take wait for a turn of its own. */
export const releaseUnappliedSteers = (requestId: string): void => void takeAppliedInjections(requestId);

interface Dispatch {
  requestId?: string;
  /** the waiting messages that are on their way now */
  queueIds: string[];
}

/** While a question is open no request takes messages: what the user sends may be meant for later. */
const findTarget = (chatId: string): string | undefined =>
  pendingPermissions.hasPending(chatId) ? undefined : findSteerableRequestId(chatId);

/**
 * Sends waiting messages into the running request. One that can't go stays in the queue and gets its own turn.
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

/** Messages keep their order: behind one that needs its own turn, all others wait. */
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
  // The user may have taken the message back while it was on its way.
  if (!sentMessages.has(id)) await window.hostAPI.cancelUserInjection(requestId, id);
  return true;
}

/** Adds reminders of what has changed since the turn began, such as files taken back or another mode. */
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
