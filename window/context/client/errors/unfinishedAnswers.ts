/** The errors of replies whose requests ended in order. They are stored, and worded when they are shown. */
export const ANSWER_EMPTY = "Provider round produced no output";
export const ANSWER_CUT = "Output cut off by max_tokens";
export const ANSWER_FILTERED = "The answer was stopped by the provider's content filter";
