/** A model's context window, and the room in it that is kept free for the answer. */
export interface TokenBudget {
  max_tokens?: number;
  max_completion_tokens?: number;
}

const LARGEST_DEFAULT_RESERVE = 64_000;

/** The room kept free for the answer if the model's record doesn't name it. */
export function defaultCompletionReserve(window: number | undefined): number | undefined {
  if (!window || !(window > 0) || window === Number.POSITIVE_INFINITY) return undefined;
  return Math.min(LARGEST_DEFAULT_RESERVE, Math.floor(window / 4)) || undefined;
}

/** The longest answer to request from a model: the limit in its record, unless that leaves no room for the question. */
export const answerLimit = ({ max_tokens: window, max_completion_tokens: limit = 0 }: TokenBudget) =>
  limit > 0 && !(window && limit >= window) ? limit : defaultCompletionReserve(window);

/** The most tokens that a prompt can have. 0 means that the budget is missing or useless. */
export function getUsableInputWindow({ max_tokens, max_completion_tokens }: TokenBudget): number {
  if (!max_tokens || max_tokens < 0) return 0;
  const reserve =
    max_completion_tokens && max_completion_tokens > 0
      ? max_completion_tokens
      : (defaultCompletionReserve(max_tokens) ?? 0);
  return Math.max(0, max_tokens - reserve);
}
