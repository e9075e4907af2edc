/*
 * Polls for a condition, and builds the tab record of a chat.
 */
import type { Tab } from "../chat";
import { sleep } from "../core";

/** Returns whether the condition became true in time. */
export async function waitUntil(
  isTrue: () => unknown,
  patienceMs: number,
  everyMs: number,
): Promise<boolean> {
  // Only the sleeps count as waiting: 100 ms of patience in steps of 40 sleeps three times, 120
  // ms.
  for (let waited = 0; !isTrue() && waited < patienceMs; waited += everyMs) await sleep(everyMs);
  return Boolean(isTrue());
}

export function chatTab(chatId: string, title: string): Tab {
  const now = Date.now();
  return { id: chatId, chatId, title, type: "chat", createdAt: now, updatedAt: now, isActive: true };
}
