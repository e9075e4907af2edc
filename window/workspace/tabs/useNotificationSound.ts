import { useEffect } from "react";
import { useGlobalStore } from "../../core";
import { playChime } from "./playChime";
import { useLatest } from "./useLatest";

/** Sounds when a chat that the pane doesn't show needs the user or has finished. */
export function useNotificationSound(shownTabId: string | null): void {
  const shown = useLatest(shownTabId);
  useEffect(() => {
    const soundFor = (chatId: string | undefined) => {
      const { enableTabNotificationSound } = useGlobalStore.getState();
      if (chatId && chatId !== shown.current && enableTabNotificationSound) playChime();
    };
    const onPermission = (_event: unknown, request: { chatId?: string }) => soundFor(request.chatId);
    const onFinished = (event: Event) => soundFor((event as CustomEvent<{ chatId: string }>).detail.chatId);
    window.hostAPI.onPermissionRequest(onPermission);
    window.addEventListener("CHAT_RESPONSE_RECEIVED", onFinished);
    return () => {
      window.hostAPI.removePermissionRequestListener(onPermission);
      window.removeEventListener("CHAT_RESPONSE_RECEIVED", onFinished);
    };
  }, [shown]);
}
