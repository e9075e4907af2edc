import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { type TabStore, useTabStoreContext } from "../../chat";
import { useShortcut } from "../../keyboard";
import { useSpeechStatus } from "../speechStatus";
import { dictationController } from "./DictationOrchestrator";

/** If another key is pressed within this time, the user wanted a shortcut. Later, it counts as an accident. */
const SHORTCUT_MS = 1000;

function chatInFront(tabStore: TabStore): string | undefined {
  const { tabs, activeTabId } = tabStore.getState();
  return tabs.find(({ id, type }) => id === activeTabId && type === "chat")?.id;
}

/** Starts dictation in the active chat while the right Ctrl key is held, or the right Option key on macOS. */
export function MainWindowDictationHotkey(): null {
  const tabStore = useTabStoreContext();
  useEffect(() => {
    dictationController.installIpcListeners();
    return () => dictationController.cancel();
  }, []);

  // Stops dictation when its chat is closed or the project changes, because the button that shows and ends it
  // disappears.
  useEffect(() => {
    const isOwner = ({ id }: { id: string }) => id === dictationController.getOwner();
    const stopFollowing = tabStore.subscribe((now, before) => {
      if (before.tabs.some(isOwner) && !now.tabs.some(isOwner)) dictationController.release();
    });
    return () => {
      stopFollowing();
      if (tabStore.getState().tabs.some(isOwner)) dictationController.release();
    };
  }, [tabStore]);

  const held = useRef<{ code: string; since: number }>(undefined);
  useShortcut("recordVoice", ({ code, timeStamp }) => {
    const chatSessionId = chatInFront(tabStore);
    if (!chatSessionId || !useSpeechStatus.getState().canListen) return false;
    const isListening = dictationController.isListening() && dictationController.getOwner() === chatSessionId;
    // Dictation that was started with the button can be ended by the key, but isn't discarded.
    held.current = { code, since: isListening ? Number.NEGATIVE_INFINITY : timeStamp };
    void dictationController.claim({ chatSessionId });
  });

  useEffect(() => {
    const release = () => {
      if (!held.current) return;
      held.current = undefined;
      dictationController.release();
    };
    const press = ({ code, timeStamp, repeat }: KeyboardEvent) => {
      const { current } = held;
      if (!current || repeat || code === current.code || timeStamp - current.since >= SHORTCUT_MS) return;
      // Synchronous, so that the composer can be edited when the shortcut reaches it.
      flushSync(() => dictationController.releaseAndDiscardPending());
    };
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener("keydown", press, { signal, capture: true });
    window.addEventListener("keyup", ({ code }) => code === held.current?.code && release(), {
      signal,
      capture: true,
    });
    // If another window becomes active, this one doesn't receive the key's release.
    window.addEventListener("blur", release, { signal });
    return () => listening.abort();
  }, []);
  return null;
}
