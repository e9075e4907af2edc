import type { ModelPreset } from "../../../contract";
import { habitsOf } from "../../models/vendors";
import type { Conversation } from "./conversation";
import { MEDIA_TOKENS, mediaCount } from "./tokenSize";

const SMALLEST_WINDOW = 2048;
/**
 * A server that counts less than this share of the estimated tokens hasn't read the whole prompt: no tokenizer needs so
 * few.
 */
const FAR_BELOW = 0.7;
/** The same limit for a count that is exactly a context window's size, which is suspicious by itself. */
const BELOW = 0.95;

/**
 * Whether the server has read only a part of the prompt. Some servers silently drop what doesn't fit their context
 * window. The number of tokens that they `counted` is then close to a power of two, as the sizes of context windows
 * are, and far below the estimated size of the prompt.
 */
export function isPromptCut(
  counted: number | undefined,
  conversation: Conversation,
  preset: ModelPreset,
): boolean {
  // The vendors in `vendors.ts` refuse a prompt that is too long. Only other servers, mostly local ones, cut it.
  if (!counted || counted >= conversation.tokens * BELOW || habitsOf(preset).protocol) return false;
  const window = 2 ** Math.round(Math.log2(counted));
  if (window < SMALLEST_WINDOW || counted < window * 0.85 || counted > window + 16) return false;
  // Pictures are subtracted from the estimate, since they aren't sent to a model that can't see them.
  const media = conversation.messages.reduce((sum, { content }) => sum + mediaCount(content), 0);
  const share = counted === window || counted === window - 1 ? BELOW : FAR_BELOW;
  return counted < (conversation.tokens - media * MEDIA_TOKENS) * share;
}
