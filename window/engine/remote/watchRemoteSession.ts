import { useRemoteSessionStore } from "../../context";
import { catchUp } from "./mirroredHistory";
import { subscribeRemoteSessionMirror } from "./subscribeRemoteSessionMirror";

/** how many views show each chat */
const views = new Map<string, number>();

/** Shows the chat's turns on other devices until the returned function is called. Each view of the chat calls this. */
export function watchRemoteSession(chatId: string): () => void {
  const remote = window.hostAPI.remoteSession;
  subscribeRemoteSessionMirror();
  views.set(chatId, (views.get(chatId) ?? 0) + 1);
  remote.watch(chatId);
  void catchUp(chatId);
  return () => {
    remote.unwatch(chatId);
    const left = (views.get(chatId) ?? 1) - 1;
    if (left > 0) return void views.set(chatId, left);
    views.delete(chatId);
    const { bySession, clearSession } = useRemoteSessionStore.getState();
    if (!bySession[chatId]?.isActive) clearSession(chatId);
  };
}
