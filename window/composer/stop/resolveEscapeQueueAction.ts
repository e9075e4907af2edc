import type { QueuedMessage } from "../../../contract";
import { getQueuedMessages } from "../../context";

export type EscapeQueueAction =
  | { kind: "sendNow" }
  | { kind: "reclaim"; entries: QueuedMessage[] }
  /** nothing waits, so the key stops the chat */
  | { kind: "none" };

/** What Escape means for the messages that wait: first they go into the turn, or come back when there is none. */
export function resolveEscapeQueueAction(
  chatId: string | null,
  { isGenerating }: { isGenerating: boolean },
): EscapeQueueAction {
  const entries = getQueuedMessages(chatId);
  if (!isGenerating) return entries.length > 0 ? { kind: "reclaim", entries } : { kind: "none" };
  return { kind: entries.every(({ isEntering }) => isEntering) ? "none" : "sendNow" };
}
