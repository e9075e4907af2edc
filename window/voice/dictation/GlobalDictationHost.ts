/*
 * Connects the host's shortcut events to the shared dictation controller for as long as the
 * component is mounted.
 */
import { useEffect } from "react";
import { dictationController } from "./DictationOrchestrator";
import { GLOBAL_DICTATION_OWNER_ID } from "./dictationStore";

/** The hidden page for system-wide dictation. It records while the host reports that the shortcut is held. */
export function GlobalDictationHost(): null {
  useEffect(() => {
    const { onStart, onStop, onDiscard, signalHostReady } = window.hostAPI.globalDictation;
    dictationController.installIpcListeners();
    const subscriptions = [
      onStart(() => void dictationController.claim({ chatSessionId: GLOBAL_DICTATION_OWNER_ID })),
      onStop(() => dictationController.release()),
      onDiscard(() => dictationController.isListening() && dictationController.releaseAndDiscardPending()),
    ];
    // Comes after the subscriptions, so that a start sent in response finds its handler.
    signalHostReady();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
      // Releases instead of cancelling, so the recorded segment is kept and its last text can
      // still arrive.
      dictationController.release();
    };
  }, []);
  return null;
}
