/*
 * Works out how many old messages this turn's requests leave out, and keeps that number in
 * call.droppedMessages. It is a running total, so each call starts from the whole history and
 * repeats the earlier drops before it plans new ones.
 */
import { chatStore } from "../../../chat";
import {
  buildDropProtectionMap,
  CONTEXT_RECOVERY_TOOL,
  dropOldestUnprotectedMessages,
} from "../../../context";
import type { TurnCall } from "../turnCall";
import { buildWholeHistory, KEEP_RECENT } from "../turnHistory";
import { tailFloorOf } from "./evictToolResults";

/** Leaves half of the messages that can still go out of this turn's requests, and says so in the reply. */
export async function dropOldestMessages(call: TurnCall): Promise<boolean> {
  const history = await buildWholeHistory(call, {
    stripToolResults: true,
    activeTailFloor: tailFloorOf(call),
  });
  const drop = (count: number) => dropOldestUnprotectedMessages(history, count, { keepRecent: KEEP_RECENT });
  const before = drop(call.droppedMessages);
  const droppable = buildDropProtectionMap(before.messages, KEEP_RECENT).isProtected.filter(
    (isProtected) => !isProtected,
  ).length;
  if (droppable === 0) return false;
  // With 4 dropped and 9 still droppable the total becomes 8; with a single one left, the minimum
  // of 1 keeps the total rising.
  const next = call.droppedMessages + Math.max(1, Math.floor(droppable / 2));
  // Counts what really goes beyond the earlier drops; at zero the total stays unchanged and the
  // ladder moves on.
  const dropped = drop(next).droppedCount - before.droppedCount;
  if (dropped <= 0) return false;
  call.droppedMessages = next;
  await noteDrop(call, dropped);
  return true;
}

async function noteDrop({ chatId, replyId }: TurnCall, dropped: number): Promise<void> {
  await chatStore.getState().updateMessageToolEvents(chatId, replyId, [
    {
      type: "result",
      synthetic: true,
      payload: {
        name: CONTEXT_RECOVERY_TOOL,
        displayName: "Context recovery",
        toolCallId: `overflow-drop-${Date.now()}`,
        args: { dropped },
        result: { output: `Dropped ${dropped} oldest history message(s) to free context — retrying.` },
      },
    },
  ]);
}
