import type { ModelPreset } from "../../../contract";
import { habitsOf } from "../../models/vendors";
import type { Conversation } from "./conversation";
import { MEDIA_TOKENS, mediaCount } from "./tokenSize";

const SMALLEST_WINDOW = 2048;
/** The least share of the estimated tokens that a server counts for a whole prompt: no tokenizer needs fewer. */
const FAR_BELOW = 0.7;
/** The same share for a count that is exactly a context window's size, which is suspicious by itself. */
const BELOW = 0.95;

/**
 * Whether the server has silently dropped what didn't fit its context window. Its token count shows that: it
 * stops at a power of two, far below what was sent.
 */
export function isPromptCut(
  counted: number | undefined,
  conversation: Conversation,
  preset: ModelPreset,
): boolean {
  if (!counted || counted >= conversation.tokens * BELOW || habitsOf(preset).protocol) return false;
  const window = 2 ** Math.round(Math.log2(counted));
  if (window < SMALLEST_WINDOW || counted < window * 0.85 || counted > window + 16) return false;
  // Pictures are taken off the estimate, since a model that can't see them was sent none.
  const media = conversation.messages.reduce((sum, { content }) => sum + mediaCount(content), 0);
  const share = counted === window || counted === window - 1 ? BELOW : FAR_BELOW;
  return counted < (conversation.tokens - media * MEDIA_TOKENS) * share;
}
