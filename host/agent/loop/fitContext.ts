import {
  defaultCompletionReserve,
  getUsableInputWindow,
  isLocalEndpoint,
  type ModelPreset,
  type RunSummary,
  toldPromptSize,
  toldWindow,
  WINDOW_TOO_SMALL,
  type WindowNeeds,
} from "../../../contract";
import type { CallModel, ModelMessage } from "../../models/modelCall";
import { RunFailure } from "./askModel";
import { blocksOf, type Conversation, hasResults } from "./conversation";
import { cutEarlierRequests, cutResults, type KeepText } from "./cutResults";
import type { Emit } from "./events";
import { evictResults } from "./evictResults";
import { findFoldable, summarize } from "./summarize";
import type { UsageTotals } from "./usage";

/**
 * How full the window may be after a clean-up. Each clean-up invalidates the provider's cache, so the next one mustn't
 * follow soon.
 */
const FILLED_AFTER = 0.75;
/** The newest part of the conversation, up to this share of the window, is spared at first. */
const KEPT_SHARE = 0.25;
/** Tool results below this share of the window stay, since the note in their place would save little. */
const SHORT_SHARE = 0.03;
/** Older messages are only summarised if they take more than this share of the window. */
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
 * Keeps the conversation within the model's window. While it's too long, it's shortened in this order: old results of
 * tools, older messages by a summary, newer results, results that the model hasn't read yet, and the user's earlier
 * requests. The newest request never changes. Throws if all that isn't enough.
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
 * The place in the chat where the window keeps the summary of these messages for later turns. Undefined if they are
 * only an earlier summary.
 */
function findEnd(messages: ModelMessage[]): Omit<RunSummary, "text"> | undefined {
  const last = messages.findLast((message) => message.messageId || hasResults(message));
  const result = last && blocksOf(last).findLast((block) => block.type === "tool_result");
  if (result?.type === "tool_result") return { toolCallId: result.tool_use_id };
  return last && { messageId: last.messageId };
}

/**
 * The room for a prompt. A preset that reserves the whole window for the answer is wrong, so its reserve is ignored.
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

/**
 * Called after a server has refused a prompt as too long. If the server confirms the known window and names the
 * prompt's true size, that corrects the conversation's size. Otherwise the model's window is corrected: to the size
 * that the server names, but always to less than the refused prompt.
 */
export function learnWindow(refusal: string, conversation: Conversation, preset: ModelPreset): void {
  const told = toldWindow(refusal);
  const size = toldPromptSize(refusal) ?? 0;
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
 * The model that writes the summary: the helper, if the user has chosen one, or else the chat's own model. If the
 * chat's model is local, only a local helper is used, since the chat mustn't leave this machine.
 */
const summaryWriter = (main: ModelPreset, helper?: ModelPreset | null): ModelPreset =>
  helper && (!isLocalEndpoint(main.apiEndpoint) || isLocalEndpoint(helper.apiEndpoint)) ? helper : main;
