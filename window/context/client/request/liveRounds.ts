/*
 * Turns running usage totals into the size of the latest round by subtracting the total seen
 * before. A new prompt size opens a round and may be reported, while the completion size is only
 * kept in the returned object.
 */
import type { LLMResponseEvent } from "../../../../contract";
import { isPositive } from "../../../../contract";
import type { LiveRoundUsage } from "./types";
import type { WireFormat } from "./wireFormat";

type UsageUpdate = Partial<NonNullable<LLMResponseEvent["usageUpdate"]>>;

/** Works out how large each round's prompt and answer were, from totals that grow round by round. */
export function createLiveRounds(wireFormat: WireFormat | null, report: (usage: LiveRoundUsage) => void) {
  let promptTotal = 0;
  let completionTotal = 0;
  let roundIndex = 0;
  const last: { prompt?: number; completion?: number } = {};

  function countPrompt(total: number, exact: number | undefined): void {
    const isExact = isPositive(exact);
    // Without an exact size the growth counts: totals of 1000 and then 2500 give rounds of 1000
    // and 1500.
    const size = isExact ? exact : total - promptTotal;
    promptTotal = total;
    if (size <= 0 || size === last.prompt) return;
    last.prompt = size;
    roundIndex++;
    // A size found by subtraction is reported just for chat-completions. For other formats it's
    // still kept.
    if (isExact || wireFormat === "chat-completions") report({ lastRoundPromptTokens: size, roundIndex });
  }

  return {
    last,
    count: ({ prompt_tokens, completion_tokens, current_prompt_tokens }: UsageUpdate): void => {
      if (prompt_tokens !== undefined) countPrompt(prompt_tokens, current_prompt_tokens);
      if (completion_tokens === undefined || completion_tokens === completionTotal) return;
      if (completion_tokens > completionTotal) last.completion = completion_tokens - completionTotal;
      completionTotal = completion_tokens;
    },
  };
}
