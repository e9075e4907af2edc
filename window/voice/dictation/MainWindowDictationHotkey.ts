import { useEffect } from "react";
import { flushSync } from "react-dom";
import { getTabsInPane, pickActiveTabId, type TabStore, useTabStoreContext } from "../../chat";
import { resolvePlatform, usePaneLayoutStore } from "../../core";
import { useSpeechStatus } from "../speechStatus";
import { dictationController } from "./DictationOrchestrator";

/** Another key within this time makes the press part of a shortcut. Later, it's a slip of the hand. */
const SHORTCUT_MS = 1000;

const isPushToTalkKey = ({ key, location }: KeyboardEvent): boolean =>
  key === (resolvePlatform() === "darwin" ? "Alt" : "Control") &&
  location === KeyboardEvent.DOM_KEY_LOCATION_RIGHT;

function chatInFront(tabStore: TabStore): string | undefined {
  const { tabs, activeTabId, activeTabIdByPane } = tabStore.getState();
  const pane = usePaneLayoutStore.getState().activePaneId;
  const tabId = pickActiveTabId(getTabsInPane(tabs, pane), activeTabIdByPane[pane]) ?? activeTabId;
  return tabs.find(({ id, type }) => id === tabId && type === "chat")?.id;
}

/** Dictates into the chat in front while the right Ctrl key is held, or on macOS the right Option key. */
export function MainWindowDictationHotkey(): null {
  const tabStore = useTabStoreContext();
  useEffect(() => {
    dictationController.installIpcListeners();
    return () => dictationController.cancel();
  }, []);

  // A closed chat has no button left that shows the open microphone, or closes it.
  useEffect(
    () =>
      tabStore.subscribe((now, before) => {
        const isOwner = ({ id }: { id: string }) => id === dictationController.getOwner();
        if (before.tabs.some(isOwner) && !now.tabs.some(isOwner)) dictationController.release();
      }),
    [tabStore],
  );

  useEffect(() => {
    let heldSince: number | undefined;
    const press = (event: KeyboardEvent) => {
      if (event.repeat) return;
      if (!isPushToTalkKey(event)) {
        // At once, so that the composer is writable again when the shortcut reaches it.
        if (heldSince !== undefined && event.timeStamp - heldSince < SHORTCUT_MS)
          flushSync(() => dictationController.releaseAndDiscardPending());
        return;
      }
      // With the Win or Cmd key it may be the system-wide shortcut, which would bring the same words again.
      if (event.metaKey) return;
      const chatSessionId = chatInFront(tabStore);
      if (!chatSessionId || !useSpeechStatus.getState().canListen) return;
      event.preventDefault();
      if (dictationController.getOwner() === chatSessionId) return;
      heldSince = event.timeStamp;
      void dictationController.claim({ chatSessionId });
    };
    const release = () => {
      heldSince = undefined;
      dictationController.release();
    };
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener("keydown", press, { signal, capture: true });
    window.addEventListener("keyup", (event) => isPushToTalkKey(event) && release(), {
      signal,
      capture: true,
    });
    // The key goes up unseen in another window.
    window.addEventListener("blur", () => heldSince !== undefined && release(), { signal });
    return () => listening.abort();
  }, [tabStore]);
  return null;
}
