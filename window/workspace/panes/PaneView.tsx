import { ROOT_PANE_ID } from "../../../contract";
import { useTabStore } from "../../chat";
import { useEnableTabVerticalLayout } from "../../core";
import { TabHeader } from "../tabs/TabHeader";
import { PaneContent } from "./PaneContent";
import styles from "./PaneView.module.css";
import { shownTabOf } from "./shownTab";
import type { TabKinds } from "./tabKinds";
import { useActivePaneRequests } from "./useActivePaneRequests";
import { useCompletionNotice } from "./useCompletionNotice";
import { useCurrentSession } from "./useCurrentSession";
import { useStoredChatTitle } from "./useStoredChatTitle";
import { VerticalRailDivider } from "./VerticalRailDivider";

/** The tabs of one pane and what the shown one holds. */
export function PaneView({ paneId = ROOT_PANE_ID, tabKinds }: { paneId?: string; tabKinds: TabKinds }) {
  const tab = useTabStore((tabs) => shownTabOf(tabs, paneId));
  const isVertical = useEnableTabVerticalLayout();
  useCurrentSession(paneId, tab);
  useStoredChatTitle(tab);
  useActivePaneRequests(paneId);
  useCompletionNotice();
  return (
    <div className={styles.pane} data-vertical={isVertical || undefined}>
      <TabHeader paneId={paneId} />
      {isVertical && <VerticalRailDivider paneId={paneId} />}
      <PaneContent paneId={paneId} tab={tab} tabKinds={tabKinds} />
    </div>
  );
}
