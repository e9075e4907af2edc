import { chatStore } from "./chatStore";

/** The user is in this chat now. */
export function activateSessionInStores(sessionId: string | null | undefined): void {
  const { getActiveSessionId, setActiveSession } = chatStore.getState();
  if (sessionId && getActiveSessionId() !== sessionId) setActiveSession(sessionId);
}
