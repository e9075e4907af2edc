/** Any record that tells a model's context window and the room kept free in it for the answer. */
export interface TokenBudget {
  max_tokens?: number;
  max_completion_tokens?: number;
}

const LARGEST_DEFAULT_RESERVE = 64_000;

/** The room kept free for the answer when the model's record doesn't tell it. */
export function defaultCompletionReserve(window: number | undefined): number | undefined {
  if (!window || !(window > 0) || window === Number.POSITIVE_INFINITY) return undefined;
  return Math.min(LARGEST_DEFAULT_RESERVE, Math.floor(window / 4)) || undefined;
}

/**
 * How long an answer a model is asked for: as long as its record says, unless that would leave no room for the
 * question.
 */
export const answerLimit = ({ max_tokens: window, max_completion_tokens: limit = 0 }: TokenBudget) =>
  limit > 0 && !(window && limit >= window) ? limit : defaultCompletionReserve(window);

/** How many tokens a prompt may have. 0 means that the budget tells nothing useful. */
export function getUsableInputWindow({ max_tokens, max_completion_tokens }: TokenBudget): number {
  if (!max_tokens || max_tokens < 0) return 0;
  const reserve =
    max_completion_tokens && max_completion_tokens > 0
      ? max_completion_tokens
      : (defaultCompletionReserve(max_tokens) ?? 0);
  return Math.max(0, max_tokens - reserve);
}
