import type { ProviderMessage } from "../../../../contract";
import { REASONING_ELIDED_MARKER } from "../text/reasoning";

const ALWAYS_KEPT = 4;
const ROOM = 50_000;

/** The same copy for the same message, so that it needn't be measured again. */
const elidedCopies = new WeakMap<ProviderMessage, ProviderMessage>();

function withoutReasoning(message: ProviderMessage): ProviderMessage {
  const known = elidedCopies.get(message);
  if (known) return known;
  const copy = { ...message, reasoning_content: REASONING_ELIDED_MARKER };
  elidedCopies.set(message, copy);
  return copy;
}

/** Keeps the thoughts of the newest replies, and older ones while there is room for them. */
export function elideOldReasoning(messages: readonly ProviderMessage[]): {
  messages: ProviderMessage[];
  keptChars: number;
} {
  const result = [...messages];
  let keptChars = 0;
  let seen = 0;
  for (let index = messages.length - 1; index >= 0; index--) {
    const { role, reasoning_content: text } = messages[index];
    if (role !== "assistant" || !text) continue;
    if (text !== REASONING_ELIDED_MARKER) {
      if (seen < ALWAYS_KEPT || keptChars + text.length <= ROOM) keptChars += text.length;
      else result[index] = withoutReasoning(messages[index]);
    }
    seen++;
  }
  return { messages: result, keptChars };
}
