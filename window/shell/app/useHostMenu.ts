/*
 * Turns menu events from the host, a shortcut and a window event into raised events or an opened
 * documentation viewer.
 */
import { raise } from "../../bridge";
import { useShortcut } from "../../keyboard";
import { useWindowEvent } from "../../kit";
import { useSettingsModalStore } from "../../settings";
import { useDocsViewerStore } from "../docs/docsViewerStore";
import { useHostEvent } from "./useHostEvent";

/** Forwards commands of the program's menu to the views that handle them. */
export function useHostMenu(): void {
  // With the settings open, the close command closes them and leaves the tab alone; the store is
  // read when the event arrives.
  useHostEvent("close-current-tab", () =>
    raise(useSettingsModalStore.getState().isOpen ? "close-settings" : "close-current-tab"),
  );
  useHostEvent("new-tab", () => raise("new-tab"));
  useShortcut("openSettings", () => raise("open-settings"));
  const openDocs = () => useDocsViewerStore.getState().open();
  useHostEvent("open-vantre-docs", openDocs);
  useWindowEvent("open-docs", openDocs);
}
