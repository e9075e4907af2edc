/*
 * Brings replies to their end: finalises them, closes those left open, adds late results, removes
 * empty ones and applies an outcome that the host has already stored. Most edits go through
 * `storeNow`, which changes the reply and asks for an immediate save. Removing a reply touches
 * several messages and the branch path, so it updates the window itself and then saves everything
 * as one change. An outcome from the host is applied in the window only.
 */
import type {
  AssistantMessageData,
  CacheMetrics,
  ChatMessage,
  MessageUsage,
  StopReason,
  TurnOutcome,
} from "../../../contract";
import {
  CALL_BROKEN_OFF,
  CALL_STOPPED,
  isPositive,
  type PermissionRequest,
  type ToolPayload,
} from "../../../contract";
import { LogCategory, logger } from "../../core";
import { pathToMessage } from "../messages/branches";
import { isAssistantMessage, isUserMessage } from "../messages/messageKinds";
import { findMessage } from "../messages/messageList";
import { callsOf, changeCalls, stopOpenCalls, withResult } from "../messages/openCalls";
import { toolEventSegment } from "../messages/segments";
import { changeReply, type ReplyEdit } from "./changeReply";
import { endAbandonedReplies } from "./endAbandonedReplies";
import type { StoreParts } from "./parts";

/**
 * Cost, cache metrics and usage that are left out don't clear what the reply already has.
 */
export interface Finalisation {
  stopReason: StopReason;
  stopContext?: {
    cost?: number;
    cacheMetrics?: CacheMetrics;
    usage?: Partial<MessageUsage>;
    usageIsEstimated?: boolean;
    error?: string;
  };
  isContinuation?: boolean;
}

interface DiscardedUsage {
  cost?: number;
  promptTokens?: number;
  completionTokens?: number;
}

export interface FinishActions {
  finalizeAssistantMessage(chatId: string, messageId: string, input: Finalisation): Promise<void>;
  /** ends replies that earlier turns left open; called before a turn begins */
  endOpenReplies(chatId: string): Promise<void>;
  /** stores the result of a call whose turn has ended, and returns the id of the reply that contains it */
  finishCall(
    chatId: string,
    call: NonNullable<PermissionRequest["toolCall"]>,
    result: ToolPayload,
  ): Promise<string | undefined>;
  /** removes an empty reply; returns false if it stays, for example because its cost would be lost */
  discardEmptyAssistantMessage(chatId: string, messageId: string, usage?: DiscardedUsage): Promise<boolean>;
  /** sets the usage and cost of a reply that the host has already stored */
  applyCommittedTurnOutcome(chatId: string, messageId: string, outcome: Partial<TurnOutcome>): boolean;
}

const isNumber = (value: unknown): value is number => typeof value === "number";

/**
 * Needs both token counts, or there is no usage at all and the reply keeps its old one. The counts
 * 3 and 4 with a last round of 0 prompt tokens give just 3 and 4, since a zero there is left out.
 * Zero completion tokens in the last round are kept.
 */
function readUsage(usage: Partial<MessageUsage> | undefined): MessageUsage | undefined {
  const { promptTokens, completionTokens, lastRoundPromptTokens, lastRoundCompletionTokens } = usage ?? {};
  if (!isNumber(promptTokens) || !isNumber(completionTokens)) return undefined;
  return {
    promptTokens,
    completionTokens,
    ...(isNumber(lastRoundPromptTokens) && lastRoundPromptTokens > 0 && { lastRoundPromptTokens }),
    ...(Number.isFinite(lastRoundCompletionTokens) && { lastRoundCompletionTokens }),
    ...(isPositive(usage?.promptCutAt) && { promptCutAt: usage.promptCutAt }),
  };
}

function finalise(
  data: AssistantMessageData,
  message: ChatMessage,
  { stopReason, stopContext = {}, isContinuation }: Finalisation,
): AssistantMessageData {
  const why = stopReason === "user_stop" ? CALL_STOPPED : CALL_BROKEN_OFF;
  // Only a reply that finished normally keeps its calls as they are. For other reasons, open calls
  // are closed with a text that tells a stop by the user from a break.
  const ended = stopReason === "response_finish" ? data : stopOpenCalls(data, why);
  const next: AssistantMessageData = { ...ended, stopReason, isStreaming: false };
  // Set only the first time a reply ends, so finalising it again later doesn't count the time in
  // between.
  if (typeof data.stopReason !== "string")
    next.processingTime = Date.now() - new Date(message.timestamp).getTime();
  if (isContinuation !== undefined) next.isContinuation = isContinuation;
  if (stopReason === "error") next.errorMessage = stopContext.error;
  else delete next.errorMessage;
  if (stopReason === "response_finish" || stopReason === "user_stop") delete next.rateLimitSnapshot;

  const { cost, cacheMetrics, usageIsEstimated } = stopContext;
  const usage = readUsage(stopContext.usage);
  if (isNumber(cost)) next.cost = { isEstimation: usageIsEstimated === true, amount: cost };
  if (cacheMetrics) next.cacheMetrics = { ...cacheMetrics };
  if (usage) next.usage = usage;
  return next;
}

export function createFinishActions(parts: StoreParts): FinishActions {
  const { chats, history } = parts;

  /** the nearest earlier reply or summary, which can take over the removed reply's cost */
  function findReceiver(chatId: string, reply: ChatMessage): ChatMessage | undefined {
    const messages = chats.messagesOf(chatId) ?? [];
    // Starts at the removed reply's parent. For the path user, reply, user it picks the reply. If
    // only user messages stand above, there is no receiver.
    const receiverId = pathToMessage(messages, reply.parent_id).findLast(
      (id) => !findMessage(messages, id)?.isUser,
    );
    return findMessage(messages, receiverId);
  }

  const storeNow = (chatId: string, messageId: string, edit: ReplyEdit) =>
    changeReply(parts, chatId, messageId, edit, { immediate: true });

  return {
    endOpenReplies: async (chatId) => {
      const messages = chats.messagesOf(chatId) ?? [];
      const projectPath = chats.get().getSessionProject(chatId);
      if (!projectPath) return;
      const ended = await endAbandonedReplies(projectPath, chatId, messages, { isNextTurn: true });
      // The same array comes back if no reply was open. Otherwise, unchanged messages are still
      // the same objects, so the comparison by index below stores only the replies that were
      // ended.
      if (ended === messages) return;
      for (const [index, { id, messageData }] of ended.entries())
        if (ended[index] !== messages[index])
          await storeNow(chatId, id, () => messageData as AssistantMessageData);
    },

    finishCall: async (chatId, { id, name, args }, result) => {
      const replies = (chats.messagesOf(chatId) ?? []).filter(isAssistantMessage);
      const holder = replies.findLast(({ messageData }) =>
        callsOf(messageData).some(({ toolCallId }) => toolCallId === id),
      );
      // If no reply contains the call, the last reply takes it. The call is then added first, in
      // the same edit, so that the mapping below finds it and can attach the result.
      const reply = holder ?? replies.at(-1);
      if (!reply) return undefined;
      const added = holder
        ? []
        : [toolEventSegment({ type: "call", payload: { toolCallId: id, name, args } })];
      await storeNow(chatId, reply.id, (data) =>
        changeCalls({ ...data, responseContent: [...data.responseContent, ...added] }, (call) =>
          call.toolCallId === id ? withResult(call, result) : call,
        ),
      );
      return reply.id;
    },

    finalizeAssistantMessage: async (chatId, messageId, input) => {
      await storeNow(chatId, messageId, (data, message) => finalise(data, message, input));
    },

    discardEmptyAssistantMessage: async (chatId, messageId, usage = {}) => {
      const change = history.beginChange(chatId);
      const reply = chats.findMessage(chatId, messageId);
      if (!reply || isUserMessage(reply) || reply.children_id.length > 0) return false;
      const receiver = findReceiver(chatId, reply);
      // Checked before anything is changed, so a refusal leaves the chat as it was. Only a cost
      // keeps the reply: token counts without a receiver don't.
      if (isPositive(usage.cost) && !receiver) return false;

      const credited = receiver && withDiscarded(receiver, usage);
      const rest = (chats.messagesOf(chatId) ?? []).flatMap((held) => {
        const message = held === receiver ? (credited ?? held) : held;
        if (held === reply) return [];
        if (held.id !== reply.parent_id) return message;
        return { ...message, children_id: message.children_id.filter((id) => id !== messageId) };
      });

      const { branchSelections = {}, activeBranchPath: pathBefore = [] } = chats.stateOf(chatId) ?? {};
      const selections = Object.entries(branchSelections).filter(
        ([parentId, childId]) => parentId !== reply.parent_id || childId !== messageId,
      );
      // Ends the path just before the removed reply: [u1, r1, u2, r2] without r2 becomes [u1, r1,
      // u2]. If the reply isn't on the shown path, the path stays.
      const cut = pathBefore.indexOf(messageId);
      const pathAfter = cut < 0 ? pathBefore : pathBefore.slice(0, cut);
      chats.install(chatId, { messages: rest });
      chats.patchState(chatId, {
        branchSelections: Object.fromEntries(selections),
        activeBranchPath: [...pathAfter],
      });
      // The window has already dropped the reply by now. A failed save is logged and doesn't bring
      // it back, so the caller gets true in that case too.
      try {
        await change.save(credited ? [credited] : [], {
          deletedMessageIds: [messageId],
          activePath: { before: pathBefore, after: pathAfter },
        });
      } catch (error) {
        logger.warn(
          LogCategory.CHAT_STORE,
          "[chatStore] discardEmptyAssistantMessage persist failed: {}",
          String(error),
        );
      }
      return true;
    },

    // Doesn't save, because the host already has these values. Returns false and changes nothing
    // if the outcome has no usable value, or if the message is missing or from the user.
    applyCommittedTurnOutcome: (chatId, messageId, { usage, cost, cacheMetrics }) => {
      const patch: Partial<AssistantMessageData> = {
        ...(isNumber(usage?.promptTokens) && isNumber(usage.completionTokens) && { usage: { ...usage } }),
        ...(isNumber(cost?.amount) && { cost: { ...cost } }),
        ...(cacheMetrics && { cacheMetrics: { ...cacheMetrics } }),
      };
      const message = chats.findMessage(chatId, messageId);
      if (Object.keys(patch).length === 0 || !message || isUserMessage(message)) return false;
      const messageData = { ...message.messageData, ...patch } as AssistantMessageData;
      chats.replaceMessage(chatId, { ...message, messageData });
      return true;
    },
  };
}

/**
 * Adds to what earlier removals left: a cost of 3 after one of 2 makes 5. One positive token count
 * is enough to update both sums, and a missing or non-finite count adds 0. Returns a copy, so the
 * receiver held in the chat isn't changed in place.
 */
function withDiscarded(receiver: ChatMessage, usage: DiscardedUsage): ChatMessage {
  const { cost, promptTokens, completionTokens } = usage;
  const data = receiver.messageData as AssistantMessageData;
  const messageData = { ...data };
  if (isPositive(cost)) messageData.discardedCost = (data.discardedCost ?? 0) + cost;
  if (isPositive(promptTokens) || isPositive(completionTokens)) {
    const finite = (value: number | undefined) => (Number.isFinite(value) ? Number(value) : 0);
    messageData.discardedTokens = {
      promptTokens: (data.discardedTokens?.promptTokens ?? 0) + finite(promptTokens),
      completionTokens: (data.discardedTokens?.completionTokens ?? 0) + finite(completionTokens),
    };
  }
  return { ...receiver, messageData };
}
