import type { ModelPreset } from "../../../contract";
import { habitsOf } from "../../models/vendors";
import type { Conversation } from "./conversation";
import { MEDIA_TOKENS, mediaCount } from "./tokenSize";

const SMALLEST_WINDOW = 2048;
/** A count below this share of the estimate is proof: no tokenizer needs so much less. */
const FAR_BELOW = 0.7;
/** When the count is exactly a window's size, being this little below the estimate is proof enough. */
const BELOW = 0.95;

/**
 * Some servers drop what doesn't fit their window and say nothing. It shows in their count: it stops at a
 * power of two, far below what was sent.
 */
export function isPromptCut(
  counted: number | undefined,
  conversation: Conversation,
  preset: ModelPreset,
): boolean {
  if (!counted || counted >= conversation.tokens * BELOW || habitsOf(preset).protocol) return false;
  const window = 2 ** Math.round(Math.log2(counted));
  if (window < SMALLEST_WINDOW || counted < window * 0.85 || counted > window + 16) return false;
  // Pictures aren't counted, since a model that can't see them was sent none.
  const media = conversation.messages.reduce((sum, { content }) => sum + mediaCount(content), 0);
  const share = counted === window || counted === window - 1 ? BELOW : FAR_BELOW;
  return counted < (conversation.tokens - media * MEDIA_TOKENS) * share;
}
