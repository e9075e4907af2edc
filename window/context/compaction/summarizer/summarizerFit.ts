import type { ModelPreset, ProviderMessage } from "../../../../contract";
import { getUsableInputWindow } from "../../../catalogue";
import { tokensOfLength } from "../../budget/textEstimates";
import { resolveCompactionModels } from "./chooseCompactionModel";

/** Checks whether the summarising model can read a prompt. Only lengths are counted, so the check is fast. */

/** what is summarised: older turns, or the older part of one reply */
export type SummarizerPath = "compact" | "intraTurn";

export interface SummarizerFitVerdict {
  fits: boolean;
  estimatedTokens: number;
  usable: number;
  ctxWindow: number;
  outReserve: number;
  promptChars: number;
  imageBlocks: number;
}

export class SummarizerFitError extends Error {
  override name = "SummarizerFitError";
  constructor(
    readonly path: SummarizerPath,
    readonly verdict: SummarizerFitVerdict,
  ) {
    const { estimatedTokens, usable } = verdict;
    super(
      `[SummarizerOverflow] (${path}) invariant violation: estimated input ${estimatedTokens} exceeds usable window ${usable}`,
    );
  }
}

/** The smaller of two context windows. An unknown one (0) is ignored. */
const smaller = (a: number, b: number): number => (a > 0 && b > 0 ? Math.min(a, b) : Math.max(a, b, 0));

export function checkFitOfLength(
  promptChars: number,
  modelPreset: ModelPreset,
  budget = 0,
  imageBlocks = 0,
): SummarizerFitVerdict {
  const window = getUsableInputWindow(modelPreset);
  const usable = smaller(window, Number.isFinite(budget) ? budget : 0);
  const ctxWindow = modelPreset.max_tokens ?? 0;
  const estimatedTokens = Math.ceil(tokensOfLength(promptChars));
  return {
    // If no model tells the size of its window, the request is sent, and the server decides.
    fits: usable === 0 || estimatedTokens <= usable,
    estimatedTokens,
    usable,
    ctxWindow,
    outReserve: Math.max(0, ctxWindow - window),
    promptChars,
    imageBlocks,
  };
}

export function checkSummarizerFit(
  messages: readonly ProviderMessage[],
  modelPreset: ModelPreset,
  budget?: number,
): SummarizerFitVerdict {
  let chars = 0;
  let images = 0;
  for (const { content } of messages)
    for (const block of typeof content === "string" ? [{ type: "text" as const, text: content }] : content) {
      if (block.type === "text") chars += block.text.length;
      if (block.type === "image") images++;
    }
  return checkFitOfLength(chars, modelPreset, budget, images);
}

export function assertSummarizerFit(
  path: SummarizerPath,
  ...check: Parameters<typeof checkSummarizerFit>
): SummarizerFitVerdict {
  const verdict = checkSummarizerFit(...check);
  if (!verdict.fits) throw new SummarizerFitError(path, verdict);
  return verdict;
}

/** The limit for the text to summarise: what both the summarising and the chat's own model can read. 0 if unknown. */
export function summarizerInputBudget(
  compactionPreset: ModelPreset,
  mainPreset?: ModelPreset | null,
  chatId?: string,
): number {
  const main = mainPreset ?? (chatId ? findMainPreset(chatId) : null);
  return smaller(getUsableInputWindow(compactionPreset), main ? getUsableInputWindow(main) : 0);
}

function findMainPreset(chatId: string): ModelPreset | null {
  try {
    return resolveCompactionModels(chatId).mainPreset;
  } catch {
    return null;
  }
}
