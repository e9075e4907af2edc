import type { PromptSuggestion } from "../../../contract";

/** The kinds of suggestions, in the order in which they are shown. */
export const PROMPT_SUGGESTION_KINDS = ["continuation", "project-state", "stretch"] as const;

type Suggestions = PromptSuggestion[] | null;

const ofKind = (suggestions: readonly PromptSuggestion[], kind: string): PromptSuggestion | undefined =>
  suggestions.find((suggestion) => suggestion.kind === kind);

/** Keeps the suggestions that are already on screen, and only fills empty places. */
export function mergePromptSuggestions(previous: Suggestions, incoming: Suggestions): Suggestions {
  if (!previous) return incoming;
  if (!incoming || previous.length >= PROMPT_SUGGESTION_KINDS.length) return previous;
  const hasNews = PROMPT_SUGGESTION_KINDS.some((kind) => !ofKind(previous, kind) && ofKind(incoming, kind));
  if (!hasNews) return previous;
  return PROMPT_SUGGESTION_KINDS.flatMap((kind) => ofKind(previous, kind) ?? ofKind(incoming, kind) ?? []);
}
