import {
  type ChatSessionState,
  type ChatStore,
  chatStore,
  hasOpenCalls,
  isAssistantMessage,
  LIVE_STREAM_STATUSES,
  streamRegistry,
} from "../../chat";
import { sendAllQueuedNow, steerInOrder } from "../../context";

const waitingChats = new Set<string>();

/**
 * Sends a message into the chat's running turn, after those that wait before it. A turn that is still being
 * prepared takes them as soon as it can. Answers which are on their way.
 */
export async function steerWaiting(chatId: string, queueId: string): Promise<string[]> {
  const sent = await steerInOrder(chatId, queueId);
  if (sent.length === 0) steerOnceRequestRuns(chatId);
  return sent;
}

/** Whether another window runs the chat's turn. Only that window can send messages into it. */
export const runsElsewhere = (chat?: Pick<ChatSessionState, "isGenerating" | "turnToken"> | null): boolean =>
  chat?.isGenerating === true && !chat.turnToken;

export function isToolRunning({ _messagesBySession }: ChatStore, chatId: string): boolean {
  const newest = _messagesBySession.get(chatId)?.at(-1);
  return newest !== undefined && isAssistantMessage(newest) && hasOpenCalls(newest.messageData);
}

/**
 * The user pressed Enter once more, and doesn't want to wait. Neither a turn that this window is still preparing nor a
 * running command is given up for one key.
 */
export async function sendWaitingNow(chatId: string): Promise<void> {
  if (isToolRunning(chatStore.getState(), chatId)) return void (await steerInOrder(chatId));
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
