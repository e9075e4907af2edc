import type { QueuedMessage } from "../../../contract";
import { getQueuedMessages } from "../../context";

export type EscapeQueueAction =
  | { kind: "sendNow" }
  | { kind: "reclaim"; entries: QueuedMessage[] }
  /** no message waits, so Escape stops the chat */
  | { kind: "none" };

/** What Escape does to queued messages: they are sent into the running turn, or return to the composer. */
export function resolveEscapeQueueAction(
  chatId: string | null,
  { isGenerating }: { isGenerating: boolean },
): EscapeQueueAction {
  const entries = getQueuedMessages(chatId);
  if (!isGenerating) return entries.length > 0 ? { kind: "reclaim", entries } : { kind: "none" };
  return { kind: entries.every(({ isEntering }) => isEntering) ? "none" : "sendNow" };
}
