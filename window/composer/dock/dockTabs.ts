/*
 * Works out which dock tab shows and whether the dock is open, from the user's last choice and the
 * current counts. A new queue id clears the open or closed choice and selects the queue tab. The
 * choice is also dropped once all counts are zero.
 */
import { useEffect, useRef, useState } from "react";
import type { QueuedMessage } from "../../../contract";

export const DOCK_TABS = ["queue", "tasks", "agents"] as const;
export type DockTab = (typeof DOCK_TABS)[number];
export type DockCounts = Record<DockTab, number>;

export interface DockTabsState {
  activeTab: DockTab;
  isOpen: boolean;
  select(tab: DockTab): void;
  toggle(): void;
}

/**
 * The dock lists queued messages and running tasks above the composer. It opens by itself when a message is
 * queued. Otherwise it stays as the user left it.
 */
export function useDockTabs(queue: readonly QueuedMessage[], counts: DockCounts): DockTabsState {
  const [selected, setSelected] = useState<DockTab>("queue");
  const [openOverride, setOpenOverride] = useState<boolean | null>(null);
  // Starts with the ids of the first render, so messages already queued then don't count as new.
  const seen = useRef(new Set(queue.map(({ queueId }) => queueId)));
  const isEmpty = DOCK_TABS.every((tab) => counts[tab] === 0);

  useEffect(() => {
    if (queue.some(({ queueId }) => !seen.current.has(queueId))) {
      setSelected("queue");
      setOpenOverride(null);
    }
    seen.current = new Set(queue.map(({ queueId }) => queueId));
  }, [queue]);
  useEffect(() => {
    if (isEmpty) setOpenOverride(null);
  }, [isEmpty]);

  // Null means no choice was made: 2 queued messages give open, 0 give closed.
  const isOpen = openOverride ?? counts.queue > 0;
  return {
    activeTab: counts[selected] > 0 ? selected : (DOCK_TABS.find((tab) => counts[tab] > 0) ?? selected),
    isOpen,
    select: (tab) => {
      setSelected(tab);
      setOpenOverride(true);
    },
    toggle: () => setOpenOverride(!isOpen),
  };
}
