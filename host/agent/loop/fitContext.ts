import { getUsableInputWindow, isLocalEndpoint, type ModelPreset } from "../../../contract";
import { type CallModel, isModelGone } from "../../models/modelCall";
import { RunFailure } from "./askModel";
import type { Conversation } from "./conversation";
import type { Emit } from "./events";
import { evictResults } from "./evictResults";
import { summarize } from "./summarize";
import type { UsageTotals } from "./usage";

/** Room is made for more than one round, or every round would break the provider's cache anew. */
const FILLED_AFTER = 0.75;
const KEPT_SHARE = 0.25;

export interface FitServices {
  callModel: CallModel;
  helper?: ModelPreset | null;
  usage: UsageTotals;
  emit: Emit;
  signal: AbortSignal;
}

/** Keeps the conversation inside the model's window: first by stubs, then by a summary. */
export async function fitContext(
  conversation: Conversation,
  preset: ModelPreset,
  { callModel, helper, usage, emit, signal }: FitServices,
): Promise<void> {
  const budget = getUsableInputWindow(preset);
  if (!budget || conversation.tokens <= budget) return;
  const toolCallIds = evictResults(
    conversation,
    budget * FILLED_AFTER,
    (preset.max_tokens ?? 0) * KEPT_SHARE,
  );
  if (toolCallIds.length) emit({ toolResultsEvicted: { toolCallIds } });
  if (conversation.tokens <= budget) return;

  emit({ contextCompacting: true });
  const summarizeBy = (writer: ModelPreset) =>
    summarize(conversation, budget * KEPT_SHARE, {
      callModel,
      preset: writer,
      signal,
      onUsage: (spent) => usage.addCost(spent, writer),
    });
  try {
    await summarizeBy(summaryWriter(preset, helper)).catch(
      (error) => helper && isModelGone(error) && summarizeBy(preset),
    );
  } catch {
    // The check below decides.
  } finally {
    emit({ contextCompacting: false });
  }
  if (conversation.tokens > budget && !signal.aborted)
    throw new RunFailure(
      "The conversation exceeds the model's context window even without its old results; escalating for persisted compaction.",
    );
}

/** What a model on this machine was told doesn't go to one elsewhere. */
const summaryWriter = (main: ModelPreset, helper?: ModelPreset | null): ModelPreset =>
  helper && (!isLocalEndpoint(main.apiEndpoint) || isLocalEndpoint(helper.apiEndpoint)) ? helper : main;
