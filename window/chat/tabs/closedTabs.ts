import type { ClosedTabEntry, Tab } from "./types";

const MAX_CLOSED = 20;

export const closedCopy = (tab: Tab): Tab => ({ ...tab, isActive: false });

export const closedEntryKey = (entry: ClosedTabEntry): string =>
  entry.kind === "tab" ? `tab:${entry.tab.id}` : `group:${entry.group.id}`;

/** Adds an entry at the end, and removes the older entries that it replaces. */
export const pushClosedTabEntry = (
  stack: readonly ClosedTabEntry[],
  entry: ClosedTabEntry,
  isReplaced: (older: ClosedTabEntry) => boolean,
): ClosedTabEntry[] => [...stack.filter((older) => !isReplaced(older)), entry].slice(-MAX_CLOSED);
