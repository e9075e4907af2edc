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

/**
 * Opens a run's chat as a tab of its project. Retries for a minute, because the window may still be starting. Returns
 * the reason if it fails.
 */
export async function openRunChat(
  options: AddChatOptions,
  targetProject: string,
  signal: AbortSignal,
): Promise<RunFailureReason | null> {
  let reason: RunFailureReason = "didntStart";
  for (
    const deadline = Date.now() + PATIENCE_MS;
    Date.now() < deadline && !signal.aborted;
    await sleep(PAUSE_MS)
  ) {
    let tabs = getCurrentTabStoreActions()?.getState();
    if (!tabs) continue;
    reason = "workspaceFailed";
    if (!isSameProjectPath(targetProject, tabs.currentPath)) {
      const store = acquireTabStore(targetProject, needs.isStudioProject(targetProject) ? "studio" : "code");
      await ensureTabsRestored(store);
      tabs = store.getState();
    }
    if (await tabs.handleAddChat(options)) return null;
  }
  return reason;
}
