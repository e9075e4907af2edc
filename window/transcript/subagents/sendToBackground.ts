import { useEffect, useSyncExternalStore } from "react";
import { LogCategory, logger } from "../../core";
import { useShortcut } from "../../keyboard";

/** The agents that can be sent to the background, with the time when each was added. Ctrl+B sends the newest. */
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

/** Makes an agent available to the shortcut. Returns whether the shortcut would send this agent next. */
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
