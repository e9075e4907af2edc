import type { ModelPreset } from "../../../contract";
import { habitsOf } from "../../models/vendors";
import type { Conversation } from "./conversation";
import { MEDIA_TOKENS, mediaCount } from "./tokenSize";

const SMALLEST_WINDOW = 2048;
/** If a server counts less than this share of the estimated tokens, it hasn't read the whole prompt. */
const FAR_BELOW = 0.7;
/** The same limit for a count that is exactly a context window's size, which is suspicious by itself. */
const BELOW = 0.95;

/**
 * Whether the server has silently cut a long prompt. Then `counted`, the server's number of prompt tokens, is too low
 * and nearly the size of a context window.
 */
export function isPromptCut(
  counted: number | undefined,
  conversation: Conversation,
  preset: ModelPreset,
): boolean {
  // Known vendors refuse a prompt that is too long. Only other servers cut it.
  if (!counted || counted >= conversation.tokens * BELOW || habitsOf(preset).protocol) return false;
  const window = 2 ** Math.round(Math.log2(counted));
  if (window < SMALLEST_WINDOW || counted < window * 0.85 || counted > window + 16) return false;
  // Pictures are subtracted from the estimate, since they aren't sent to a model that can't see them.
  const media = conversation.messages.reduce((sum, { content }) => sum + mediaCount(content), 0);
  const share = counted === window || counted === window - 1 ? BELOW : FAR_BELOW;
  return counted < (conversation.tokens - media * MEDIA_TOKENS) * share;
}
