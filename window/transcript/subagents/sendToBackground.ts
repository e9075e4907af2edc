import { useEffect, useSyncExternalStore } from "react";
import { LogCategory, logger } from "../../core";
import { useShortcut } from "../../keyboard";

/** Since when each agent that Ctrl+B can send to the background is there; the newest goes first. */
const backgroundShortcutTargets = new Map<string, number>();

const listeners = new Set<() => void>();
const tell = () => {
  for (const listener of [...listeners]) listener();
};
const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

function newestTarget(): string | undefined {
  let newest: string | undefined;
  let newestTime = Number.NEGATIVE_INFINITY;
  for (const [id, registeredAt] of backgroundShortcutTargets)
    if (registeredAt >= newestTime) [newest, newestTime] = [id, registeredAt];
  return newest;
}

export async function sendToBackground(taskId: string): Promise<void> {
  try {
    await window.hostAPI.ipc.invoke("task:background", taskId);
  } catch (error) {
    logger.debug(LogCategory.IPC, `task:background rejection for ${taskId}: {}`, String(error));
  }
}

/** Offers a call to the shortcut for as long as it's eligible; answers whether it's the next to go. */
export function useBackgroundShortcut(toolCallId: string, taskId: string | undefined): boolean {
  useEffect(() => {
    if (!taskId) return;
    backgroundShortcutTargets.set(toolCallId, Date.now());
    tell();
    return () => {
      backgroundShortcutTargets.delete(toolCallId);
      tell();
    };
  }, [toolCallId, taskId]);
  const isNext = useSyncExternalStore(subscribe, newestTarget) === toolCallId;
  useShortcut(
    "sendAgentToBackground",
    isNext && taskId !== undefined && (() => void sendToBackground(taskId)),
  );
  return isNext;
}
