/*
 * Puts a pane together from its tabs, the divider of a vertical rail and the content. The shown
 * tab is looked up once here and passed on, so the header from the context, the content and the
 * hooks for the session and the title work with the same tab. When another tab is shown in the
 * active pane, its tab element is offered the focus.
 */
import { type ComponentType, createContext, useContext, useEffect, useRef } from "react";
import { ROOT_PANE_ID } from "../../../contract";
import { shownTabOf, type Tab, useTabStore } from "../../chat";
import { useEnableTabVerticalLayout, usePaneLayoutStore } from "../../core";
import { takeLostFocus } from "../../kit";
import { TabHeader } from "../tabs/TabHeader";
import { PaneContent } from "./PaneContent";
import styles from "./PaneView.module.css";
import type { TabKinds } from "./tabKinds";
import { useActivePaneRequests } from "./useActivePaneRequests";
import { useCurrentSession } from "./useCurrentSession";
import { useStoredChatTitle } from "./useStoredChatTitle";
import { VerticalRailDivider } from "./VerticalRailDivider";

/** Replaces the tab strips in a layout without them. */
export const PaneHeaderContext = createContext<ComponentType<{ tab: Tab | undefined }> | null>(null);

export function PaneView({ paneId = ROOT_PANE_ID, tabKinds }: { paneId?: string; tabKinds: TabKinds }) {
  const tab = useTabStore((tabs) => shownTabOf(tabs, paneId));
  const Header = useContext(PaneHeaderContext);
  // A header from the context has no rail, so the setting for vertical tabs is ignored and no
  // divider appears.
  const isVertical = useEnableTabVerticalLayout() && !Header;
  useCurrentSession(paneId, tab);
  useStoredChatTitle(tab);
  useActivePaneRequests(paneId);
  const pane = useRef<HTMLDivElement>(null);
  const tabId = tab?.id;
  useEffect(() => {
    // The active pane is read without a subscription, so this runs when the tab changes, not when
    // the pane becomes active. `LeafPane` moves the focus in that case.
    if (tabId && usePaneLayoutStore.getState().activePaneId === paneId)
      takeLostFocus(pane.current?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]'));
  }, [tabId, paneId]);
  return (
    <div ref={pane} className={styles.pane} data-vertical={isVertical || undefined}>
      {Header ? <Header tab={tab} /> : <TabHeader paneId={paneId} />}
      {isVertical && <VerticalRailDivider paneId={paneId} />}
      <PaneContent paneId={paneId} tab={tab} tabKinds={tabKinds} />
    </div>
  );
}
