import { type DragEvent, useEffect, useRef } from "react";
import { activateSessionInStores, chatOfTab, shownTabOf, useTabStoreContext } from "../../chat";
import { usePaneLayoutStore } from "../../core";
import { isUserWriting } from "../../kit";
import { carriesTab, readTabDragPayload } from "../tabs/dragAndDrop/tabDragPayload";
import { clearTabStatus } from "../tabs/tabStatusStore";
import { focusActivePane } from "./focusActivePane";
import styles from "./LeafPane.module.css";
import { PaneView } from "./PaneView";
import type { TabKinds } from "./tabKinds";

/** One pane of the window. A click in it, or Tab into it, makes it the active pane. Tabs can be dropped on it. */
export function LeafPane({ paneId, tabKinds }: { paneId: string; tabKinds: TabKinds }) {
  const store = useTabStoreContext();

  const activate = () => {
    const { activePaneId, setActivePane } = usePaneLayoutStore.getState();
    const wasActive = activePaneId === paneId;
    if (!wasActive) setActivePane(paneId);
    const tab = shownTabOf(store.getState(), paneId);
    if (tab) clearTabStatus(tab.id);
    activateSessionInStores(chatOfTab(tab));
    return !wasActive;
  };

  const isEntered = useRef(false);
  const press = () => {
    isEntered.current = activate();
  };
  // Only after the mouse press is it known whether an element in the pane took the focus.
  const click = () => {
    const isFocusFree = document.activeElement === document.body && !getSelection()?.toString();
    if (isEntered.current && isFocusFree) focusActivePane(store);
    isEntered.current = false;
  };

  const isActive = usePaneLayoutStore(({ activePaneId }) => activePaneId === paneId);
  const wasActive = useRef(isActive);
  // If the pane became active without a click, for example by a shortcut, the focus has to follow.
  useEffect(() => {
    const comes = isActive && !wasActive.current && !isEntered.current;
    wasActive.current = isActive;
    // A press that is released in another pane causes no click.
    if (!isActive) isEntered.current = false;
    const focused = document.activeElement;
    const focusedPane = focused?.closest<HTMLElement>("[data-pane-id]")?.dataset.paneId;
    const isLeftBehind = focused === document.body || (focusedPane && focusedPane !== paneId);
    if (comes && isLeftBehind && !isUserWriting()) focusActivePane(store);
  }, [isActive, paneId, store]);

  const drop = (event: DragEvent) => {
    const payload = readTabDragPayload(event.dataTransfer);
    if (!payload?.sourcePaneId || payload.sourcePaneId === paneId) return;
    event.preventDefault();
    event.stopPropagation();
    const { moveTabToPane, moveGroupToPane } = store.getState();
    if (payload.type === "tab") moveTabToPane(payload.id, paneId);
    else moveGroupToPane(payload.id, paneId);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the elements inside handle the click
    <div
      className={styles.leaf}
      data-pane-id={paneId}
      onMouseDown={press}
      onClick={click}
      onKeyUp={(event) => event.key === "Tab" && activate()}
      onDragOver={(event) => {
        if (!carriesTab(event.dataTransfer)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = "move";
      }}
      onDrop={drop}
    >
      <PaneView tabKinds={tabKinds} paneId={paneId} />
    </div>
  );
}
