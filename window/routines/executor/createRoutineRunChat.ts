/*
 * Waits until this window has a tab store, then has the target project's store add the chat, or
 * the current one if there's no target or it's the same project. A pass that finds no store or
 * gets no id back is repeated after a pause, until the deadline or an abort.
 */
import type { RunFailureReason } from "../../../contract";
import {
  type AddChatOptions,
  acquireTabStore,
  ensureTabsRestored,
  getCurrentTabStoreActions,
  isSameProjectPath,
} from "../../chat";
import { sleep } from "../../core";
import { needs } from "../needs";

const PAUSE_MS = 500;
const PATIENCE_MS = 60_000;

/** Makes a run's chat among the tabs of its project; tries for a minute, since the window may still be starting. */
export async function createRoutineRunChat(
  options: AddChatOptions,
  targetProject: string | null,
  signal: AbortSignal,
): Promise<{ chatId: string } | { chatId: null; reason: RunFailureReason }> {
  // Tells the two failures apart: it stays like this if no pass ever found a tab store.
  let reason: RunFailureReason = "didntStart";
  for (
    const deadline = Date.now() + PATIENCE_MS;
    Date.now() < deadline && !signal.aborted;
    await sleep(PAUSE_MS)
  ) {
    let tabs = getCurrentTabStoreActions()?.getState();
    if (!tabs) continue;
    reason = "workspaceFailed";
    if (targetProject && !isSameProjectPath(targetProject, tabs.currentPath)) {
      const store = acquireTabStore(targetProject, needs.isStudioProject(targetProject) ? "studio" : "code");
      await ensureTabsRestored(store);
      tabs = store.getState();
    }
    const chatId = await tabs.handleAddChat(options);
    if (chatId) return { chatId };
  }
  return { chatId: null, reason };
}
