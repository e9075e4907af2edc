import { useEffect, useSyncExternalStore } from "react";
import { LogCategory, logger } from "../../core";

/** The agents that Ctrl+B can send to the background; the newest goes first. */
const backgroundShortcutTargets = new Map<string, { registeredAt: number; handler: () => void }>();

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
  for (const [id, { registeredAt }] of backgroundShortcutTargets)
    if (registeredAt >= newestTime) [newest, newestTime] = [id, registeredAt];
  return newest;
}

let isListening = false;

function listenForShortcut(): void {
  if (isListening) return;
  isListening = true;
  window.addEventListener("keydown", (event) => {
    const isShortcut =
      event.key.toLowerCase() === "b" && (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey;
    const target = isShortcut && backgroundShortcutTargets.get(newestTarget() ?? "");
    if (!target) return;
    event.preventDefault();
    target.handler();
  });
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
  useEffect(listenForShortcut, []);
  useEffect(() => {
    if (!taskId) return;
    backgroundShortcutTargets.set(toolCallId, {
      registeredAt: Date.now(),
      handler: () => void sendToBackground(taskId),
    });
    tell();
    return () => {
      backgroundShortcutTargets.delete(toolCallId);
      tell();
    };
  }, [toolCallId, taskId]);
  return useSyncExternalStore(subscribe, newestTarget) === toolCallId;
}
