import { chatStore } from "./chatStore";

/** Makes this chat the active one. */
export function activateSessionInStores(sessionId: string | null | undefined): void {
  const { getActiveSessionId, setActiveSession } = chatStore.getState();
  if (sessionId && getActiveSessionId() !== sessionId) setActiveSession(sessionId);
}
