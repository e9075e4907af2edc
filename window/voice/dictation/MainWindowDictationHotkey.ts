import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { type TabStore, useTabStoreContext } from "../../chat";
import { useShortcut } from "../../keyboard";
import { useSpeechStatus } from "../speechStatus";
import { dictationController } from "./DictationOrchestrator";

/** Another key within this time makes the press part of a shortcut. Later, it's a slip of the hand. */
const SHORTCUT_MS = 1000;

function chatInFront(tabStore: TabStore): string | undefined {
  const { tabs, activeTabId } = tabStore.getState();
  return tabs.find(({ id, type }) => id === activeTabId && type === "chat")?.id;
}

/** Dictates into the chat in front while the right Ctrl key is held, or on macOS the right Option key. */
export function MainWindowDictationHotkey(): null {
  const tabStore = useTabStoreContext();
  useEffect(() => {
    dictationController.installIpcListeners();
    return () => dictationController.cancel();
  }, []);

  // A chat that is closed, or whose project is left, has no button that shows the open microphone, or closes it.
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
    // What was begun with the button is ended, but never discarded.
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
      // At once, so that the composer is writable again when the shortcut reaches it.
      flushSync(() => dictationController.releaseAndDiscardPending());
    };
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener("keydown", press, { signal, capture: true });
    window.addEventListener("keyup", ({ code }) => code === held.current?.code && release(), {
      signal,
      capture: true,
    });
    // If the user turns to another window, this one never hears the key go up.
    window.addEventListener("blur", release, { signal });
    return () => listening.abort();
  }, []);
  return null;
}
