import { streamRegistry } from "../../chat";
import { getQueuedMessages, steerQueuedIntoTurn } from "../../context";

const waitingChats = new Set<string>();

/**
 * Sends a message into the chat's running turn, after those that wait before it: none overtakes another. A turn
 * that is still being prepared takes them as soon as it can. Answers which are on their way.
 */
export async function steerWaiting(chatId: string, queueId: string): Promise<string[]> {
  const earlier = getQueuedMessages(chatId).map((message) => message.queueId);
  const sent = await steerQueuedIntoTurn(chatId, [...new Set([...earlier, queueId])]);
  if (sent.length === 0) steerOnceRequestRuns(chatId);
  return sent;
}

function steerOnceRequestRuns(chatId: string): void {
  if (waitingChats.has(chatId)) return;
  waitingChats.add(chatId);
  const stop = streamRegistry.onEvent(({ type, entry }) => {
    if (type === "removed" || entry.sessionId !== chatId || !entry.meta?.acceptsUserInjections) return;
    stop();
    waitingChats.delete(chatId);
    const waiting = getQueuedMessages(chatId).map(({ queueId }) => queueId);
    void steerQueuedIntoTurn(chatId, waiting);
  });
}
