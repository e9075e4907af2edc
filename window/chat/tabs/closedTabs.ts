/*
 * Builds the stack of closed tabs and groups, newest last, as new arrays.
 */
import type { ClosedTabEntry, Tab } from "./types";

const MAX_CLOSED = 20;

export const closedCopy = (tab: Tab): Tab => ({ ...tab, isActive: false });

export const closedEntryKey = (entry: ClosedTabEntry): string =>
  entry.kind === "tab" ? `tab:${entry.tab.id}` : `group:${entry.group.id}`;

/**
 * Filters before cutting to 20, so replaced entries don't push out others.
 */
export const pushClosedTabEntry = (
  stack: readonly ClosedTabEntry[],
  entry: ClosedTabEntry,
  isReplaced: (older: ClosedTabEntry) => boolean,
): ClosedTabEntry[] => [...stack.filter((older) => !isReplaced(older)), entry].slice(-MAX_CLOSED);
