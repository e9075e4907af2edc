import {
  type ChatSessionState,
  type ChatStore,
  chatStore,
  hasOpenCalls,
  isAssistantMessage,
  LIVE_STREAM_STATUSES,
  streamRegistry,
} from "../../chat";
import { pendingPermissions, sendAllQueuedNow, steerInOrder } from "../../context";

const waitingChats = new Set<string>();

/**
 * Sends a queued message into the chat's running turn, after the messages queued before it. If the turn is
 * still being prepared, that happens once it runs.
 */
export async function steerWaiting(chatId: string, queueId: string): Promise<void> {
  const sent = await steerInOrder(chatId, queueId);
  if (sent.length === 0) steerOnceRequestRuns(chatId);
}

/** Whether another window runs the chat's turn. Only that window can send messages into the turn. */
export const runsElsewhere = (chat?: Pick<ChatSessionState, "isGenerating" | "turnToken"> | null): boolean =>
  chat?.isGenerating === true && !chat.turnToken;

/** Whether the reply waits for a tool. While a question is open, it waits for the user instead. */
export function isToolRunning(
  { _messagesBySession }: ChatStore,
  chatId: string,
  hasQuestion: boolean,
): boolean {
  const newest = _messagesBySession.get(chatId)?.at(-1);
  return (
    !hasQuestion && newest !== undefined && isAssistantMessage(newest) && hasOpenCalls(newest.messageData)
  );
}

/**
 * Sends the queued messages at once, even if that interrupts the running reply. A running command, or a turn
 * that is still being prepared, isn't interrupted.
 */
export async function sendWaitingNow(chatId: string): Promise<void> {
  if (isToolRunning(chatStore.getState(), chatId, pendingPermissions.hasPending(chatId)))
    return void (await steerInOrder(chatId));
  const runs = streamRegistry.list({ sessionId: chatId, status: LIVE_STREAM_STATUSES });
  const isElsewhere = runsElsewhere(chatStore.getState().getChatStateBySession(chatId));
  if (runs.length > 0 || isElsewhere) await sendAllQueuedNow(chatId);
  else steerOnceRequestRuns(chatId);
}

function steerOnceRequestRuns(chatId: string): void {
  if (waitingChats.has(chatId)) return;
  waitingChats.add(chatId);
  const stop = streamRegistry.onEvent(({ type, entry }) => {
    if (type === "removed" || entry.sessionId !== chatId || !entry.meta?.acceptsUserInjections) return;
    stop();
    waitingChats.delete(chatId);
    void steerInOrder(chatId);
  });
}
