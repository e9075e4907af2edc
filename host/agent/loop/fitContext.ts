import {
  defaultCompletionReserve,
  getUsableInputWindow,
  type ModelPreset,
  type RunSummary,
  toldPromptSize,
  toldWindow,
  WINDOW_TOO_SMALL,
  type WindowNeeds,
} from "../../../contract";
import { mayReadTurnsOf } from "../../chats/mayReadChat";
import type { CallModel, ModelMessage } from "../../models/modelCall";
import { RunFailure } from "./askModel";
import { blocksOf, type Conversation, hasResults } from "./conversation";
import { cutEarlierRequests, cutResults, type KeepText } from "./cutResults";
import type { Emit } from "./events";
import { evictResults } from "./evictResults";
import { findFoldable, summarize } from "./summarize";
import type { UsageTotals } from "./usage";

/**
 * A conversation that has become too long is shortened to this share of the context window, if possible. Then
 * the next requests fit without more shortening.
 */
const FILLED_AFTER = 0.75;
/**
 * The newest part of the conversation, up to this share of the context window, is only shortened if the conversation is
 * still too long after the older messages were shortened.
 */
const KEPT_SHARE = 0.25;
/** Tool results below this share of the context window stay, since replacing them would save little. */
const SHORT_SHARE = 0.03;
/** Older messages are only summarised if they take more than this share of the context window. */
const WORTH_SUMMARY = 0.15;
const LEAST_SUMMARISED = 1000;

export interface FitServices {
  callModel: CallModel;
  /** the user's model for small work, such as summaries */
  helper?: ModelPreset | null;
  usage: UsageTotals;
  emit: Emit;
  signal: AbortSignal;
  keepText?: KeepText;
}

/**
 * Shortens the conversation until it fits into the model's context window. First, old tool results are replaced with
 * short notes, and then the model summarises the older messages. If that isn't enough, the newest tool results and the
 * user's earlier requests are shortened too. Throws if the conversation still doesn't fit.
 */
export async function fitContext(
  conversation: Conversation,
  preset: ModelPreset,
  { callModel, helper, usage, emit, signal, keepText }: FitServices,
): Promise<void> {
  const budget = usableWindow(preset);
  if (!budget) return;
  const isTooLong = () => conversation.tokens > budget && !signal.aborted;
  const evict = (target: number, spared: number) => {
    const toolCallIds = evictResults(conversation, target, spared, room * SHORT_SHARE);
    if (toolCallIds.length) emit({ toolResultsEvicted: { toolCallIds } });
  };
  if (!isTooLong()) return;
  const room = budget - conversation.fixedTokens;
  const giveUp = () => {
    throw new RunFailure(`${WINDOW_TOO_SMALL}${JSON.stringify(needsOf(conversation, preset))}`);
  };
  if (room <= 0) giveUp();
  const filled = budget - room * (1 - FILLED_AFTER);
  evict(filled, room * KEPT_SHARE);

  const foldable = findFoldable(conversation, room * KEPT_SHARE);
  if (isTooLong() && foldable.tokens > Math.max(LEAST_SUMMARISED, room * WORTH_SUMMARY)) {
    emit({ contextCompacting: true });
    const writer = summaryWriter(preset, helper);
    const end = findEnd(conversation.messages.slice(foldable.from, foldable.to));
    const text = await summarize(conversation, foldable, {
      callModel,
      preset: writer,
      standIn: writer === preset ? undefined : preset,
      signal,
      onUsage: (spent, by) => usage.addCost(spent, by),
    }).finally(() => emit({ contextCompacting: false }));
    if (text && end) emit({ contextSummarised: { text, ...end } });
  }
  if (isTooLong()) evict(budget, 0);
  if (isTooLong()) await cutResults(conversation, budget, keepText);
  if (isTooLong()) await cutEarlierRequests(conversation, filled, keepText);
  if (isTooLong()) giveUp();
}

/**
 * Finds the last of these messages or tool results that the chat has stored. The summary of the messages is stored at
 * this place, so that it can be used again for later messages of the chat.
 */
function findEnd(messages: ModelMessage[]): Omit<RunSummary, "text"> | undefined {
  const last = messages.findLast((message) => message.messageId || hasResults(message));
  const result = last && blocksOf(last).findLast((block) => block.type === "tool_result");
  if (result?.type === "tool_result") return { toolCallId: result.tool_use_id };
  return last && { messageId: last.messageId };
}

/**
 * How many tokens a prompt may have. The rest of the context window is reserved for the answer. If the preset reserves
 * the whole window, the usual share is reserved instead.
 */
const usableWindow = (preset: ModelPreset): number =>
  getUsableInputWindow(preset) || getUsableInputWindow({ max_tokens: preset.max_tokens });

function needsOf(conversation: Conversation, preset: ModelPreset): WindowNeeds {
  const { max_tokens: window = 0 } = preset;
  const reserve = window - usableWindow(preset);
  const { tokens, fixedTokens, hasTools, toldWindow } = conversation;
  return {
    window: toldWindow ?? window,
    needed: tokens + reserve,
    fixed: fixedTokens + reserve,
    hasTools,
    ...(toldWindow === null && { isGuessed: true }),
  };
}

/** Corrects the model's context window, or the conversation's size, after a server has refused a prompt as too long. */
export function learnWindow(refusal: string, conversation: Conversation, preset: ModelPreset): void {
  const told = toldWindow(refusal);
  const size = toldPromptSize(refusal) ?? 0;
  // The preset had the right context window, so the prompt is larger than estimated.
  if (told === preset.max_tokens && size > usableWindow(preset)) return conversation.measured(size);
  const refused = Math.floor(conversation.tokens * 0.9);
  const window = Math.min(told ?? refused, refused, preset.max_tokens ?? refused);
  conversation.toldWindow = told ?? null;
  preset.max_tokens = window;
  preset.max_completion_tokens = Math.min(
    preset.max_completion_tokens || window,
    defaultCompletionReserve(window) ?? 0,
  );
}

/**
 * Returns the model that writes summaries. Usually that's the helper, but the chat of a local model is never sent to an
 * online helper.
 */
const summaryWriter = (main: ModelPreset, helper?: ModelPreset | null): ModelPreset =>
  helper && mayReadTurnsOf(main, helper) ? helper : main;
