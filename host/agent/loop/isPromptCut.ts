import type { ModelPreset } from "../../../contract";
import { habitsOf } from "../../models/vendors";
import type { Conversation } from "./conversation";
import { MEDIA_TOKENS, mediaCount } from "./tokenSize";

const SMALLEST_WINDOW = 2048;
/**
 * We estimate how many tokens a prompt has, and the server tells how many it has read. If the server's number is less
 * than this share of our estimate, the server hasn't read the whole prompt.
 */
const FAR_BELOW = 0.7;
/**
 * This share is used instead if the server's number is exactly the usual size of a context window, such as 4096. Such a
 * number alone already suggests that the prompt was cut.
 */
const BELOW = 0.95;

/**
 * Some servers cut a prompt that is too long for the model's context window, and don't say so. This finds out whether
 * that has happened. `counted` is the number of tokens that the server says it has read. If the prompt was cut, this
 * number is clearly lower than our estimate, and close to the usual size of a context window.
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
  // The estimate includes pictures. But these aren't sent to a model that can't see them, so they are subtracted.
  const media = conversation.messages.reduce((sum, { content }) => sum + mediaCount(content), 0);
  const share = counted === window || counted === window - 1 ? BELOW : FAR_BELOW;
  return counted < (conversation.tokens - media * MEDIA_TOKENS) * share;
}
