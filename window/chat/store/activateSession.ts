/*
 * Makes the given chat active unless the id is empty or already active.
 */
import { chatStore } from "./chatStore";

export function activateSessionInStores(sessionId: string | null | undefined): void {
  const { getActiveSessionId, setActiveSession } = chatStore.getState();
  if (sessionId && getActiveSessionId() !== sessionId) setActiveSession(sessionId);
}
