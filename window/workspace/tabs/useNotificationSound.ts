import { useEffect } from "react";
import type { PermissionRequest } from "../../../contract";
import { hear } from "../../bridge";
import { chatStore, useTabStoreContext } from "../../chat";
import { useGlobalStore } from "../../core";
import { isDagChildChat, onPlanNeedsInput } from "../../taskgraph";
import { chatsThatShow } from "../../transcript";
import { playChime } from "./playChime";
import { useLatest } from "./useLatest";

/** Plays a sound when a chat that isn't visible in the pane has finished or needs the user. */
export function useNotificationSound(shownTabId: string | null): void {
  const store = useTabStoreContext();
  const shown = useLatest(shownTabId);
  useEffect(() => {
    // Each window gets the events of all chats, including those that are only open in another window.
    const isOpenHere = (chatId: string) =>
      store.getState().tabs.some(({ id }) => id === chatId) ||
      chatStore.getState().getOwnedSessionProject(chatId) !== null;
    const soundFor = (chatIds: string[]) => {
      const isUnseen = chatIds.some(isOpenHere) && !chatIds.some((id) => id === shown.current);
      if (isUnseen && useGlobalStore.getState().enableTabNotificationSound) playChime();
    };
    // An agent repeats its request until it's answered.
    const heard = new Set<string>();
    const onPermission = (_event: unknown, request: PermissionRequest) => {
      if (!heard.has(request.requestId)) soundFor(chatsThatShow(request));
      heard.add(request.requestId);
    };
    const stops = [
      onPlanNeedsInput((chatId) => soundFor([chatId])),
      // A plan has many agents, and only the plan's own chat plays a sound.
      hear("CHAT_RESPONSE_RECEIVED", ({ chatId }) => isDagChildChat(chatId) || soundFor([chatId])),
    ];
    window.hostAPI.onPermissionRequest(onPermission);
    return () => {
      for (const stop of stops) stop();
      window.hostAPI.removePermissionRequestListener(onPermission);
    };
  }, [store, shown]);
}
