import { promptInputStore, type TabStore } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { focusShownEditor } from "../editor/shownEditors";

/** Moves the focus into the chat or file that the active pane shows, or else to its tab. */
export function focusActivePane(store: TabStore): void {
  const { activePaneId } = usePaneLayoutStore.getState();
  const pane = document.querySelector(`[data-pane-id="${CSS.escape(activePaneId)}"]`);
  const { tabs, activeTabId } = store.getState();
  const tab = tabs.find(({ id }) => id === activeTabId);
  if (tab?.type === "chat") promptInputStore.getState().requestFocus();
  if (tab?.filePath) focusShownEditor(tab.filePath);
  if (!pane?.contains(document.activeElement))
    pane?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus({ preventScroll: true });
}
