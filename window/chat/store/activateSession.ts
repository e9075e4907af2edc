import { promptInputStore } from "../input/promptInputStore";
import { chatStore } from "./chatStore";

/** Makes the chat the active one of the conversations and of the composer, where it isn't yet. */
export function activateSessionInStores(sessionId: string | null | undefined): void {
  if (!sessionId) return;
  if (chatStore.getState().getActiveSessionId() !== sessionId)
    chatStore.getState().setActiveSession(sessionId);
  if (promptInputStore.getState().getActiveSessionId() !== sessionId)
    promptInputStore.getState().setActiveSession(sessionId);
}
