/*
 * Renders a layer for each kind of tab and hands the pane's tab to the one that shows it. That is
 * the tab's own kind or, once its view is loaded, a kind that takes the tab over. The other layers
 * get no tab, and their kind's `stays` decides whether they are hidden or not rendered at all.
 */
import { useEffect, useState } from "react";
import { type Tab, type TabType, useTabStore } from "../../chat";
import { EmptyPane } from "./EmptyPane";
import styles from "./PaneContent.module.css";
import { TabBoundary } from "./TabBoundary";
import type { TabKind, TabKinds } from "./tabKinds";

interface PaneContentProps {
  paneId: string;
  /** the tab that the pane shows */
  tab: Tab | undefined;
  tabKinds: TabKinds;
}

export function PaneContent({ paneId, tab, tabKinds }: PaneContentProps) {
  const kinds = Object.entries(tabKinds);
  // The first kind in the order of `tabKinds` wins. The selector returns its name, a string, so a
  // change in the store renders the pane again only if another kind takes over.
  const taker = useTabStore((tabs) => tab && kinds.find(([, kind]) => kind.takesOver?.(tab, tabs))?.[0]) as
    | TabType
    | undefined;
  // The user may be typing in the tab, so it stays until the view that replaces it is loaded.
  const [loaded, setLoaded] = useState<TabType>();
  const takerKind = taker && tabKinds[taker];
  useEffect(() => {
    const takeOver = () => setLoaded(taker);
    // A view without `load` counts as loaded, and so does one whose loading fails, so the old view
    // doesn't stay for good.
    if (takerKind?.stays) Promise.resolve(takerKind.View.load?.()).then(takeOver, takeOver);
  }, [taker, takerKind]);
  // `loaded` may still name an earlier taker, so it counts only if it matches the current one.
  const shown = taker && taker === loaded ? taker : tab?.type;
  return (
    <div className={styles.content}>
      {kinds.map(([type, kind]) => (
        <Layer key={type} type={type} kind={kind} paneId={paneId} tab={type === shown ? tab : undefined} />
      ))}
      {!tab && <EmptyPane paneId={paneId} />}
    </div>
  );
}

interface LayerProps extends Omit<PaneContentProps, "tabKinds"> {
  type: string;
  kind: TabKind;
}

function Layer({ type, kind, paneId, tab }: LayerProps) {
  const stays = useTabStore(({ getTabsForPane }) =>
    kind.stays === "whileOpen"
      ? getTabsForPane(paneId).some((open) => open.type === type)
      : kind.stays === "always",
  );
  if (!tab && !stays) return null;
  return (
    <div className={styles.layer} data-hidden={!tab || undefined}>
      {kind.stays ? (
        <kind.View paneId={paneId} tab={tab} />
      ) : (
        tab && (
          <TabBoundary tabId={tab.id}>
            <kind.View paneId={paneId} tab={tab} />
          </TabBoundary>
        )
      )}
    </div>
  );
}
