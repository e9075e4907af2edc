import type { Tab, TabGroup } from "./types";

/** The order in which a strip shows its tabs: group by group, then those without one. */

const byPosition = (groups: readonly TabGroup[]): TabGroup[] =>
  groups.toSorted((a, b) => a.position - b.position);

export const isUngroupedTab = ({ groupId }: Tab, groupIds: ReadonlySet<string>): boolean =>
  !groupId || !groupIds.has(groupId);

export function orderTabIdsByGroups(tabs: readonly Tab[], groups: readonly TabGroup[]): string[] {
  const groupIds = new Set(groups.map(({ id }) => id));
  const grouped = byPosition(groups).flatMap(({ id }) => tabs.filter(({ groupId }) => groupId === id));
  return [...grouped, ...tabs.filter((tab) => isUngroupedTab(tab, groupIds))].map(({ id }) => id);
}

/** Where in the strip's order the group begins; for an unknown group, where the ungrouped tabs begin. */
export function countTabsBeforeGroup(
  tabs: readonly Tab[],
  groups: readonly TabGroup[],
  groupId: string,
): number {
  const ordered = byPosition(groups).map(({ id }) => id);
  const index = ordered.indexOf(groupId);
  const before = new Set(index < 0 ? ordered : ordered.slice(0, index));
  return tabs.filter((tab) => tab.groupId && before.has(tab.groupId)).length;
}

/** A browser tab that is shown beside its chat has no place in a strip. */
export const orderVisibleTabIds = (
  paneTabs: readonly Tab[],
  groups: readonly TabGroup[],
  dockedIds: ReadonlySet<string>,
): string[] =>
  orderTabIdsByGroups(
    paneTabs.filter(({ id }) => !dockedIds.has(id)),
    groups,
  );

/** Groups don't outlive their last tab. */
export const withoutEmptyGroups = (groups: readonly TabGroup[], tabs: readonly Tab[]): TabGroup[] =>
  groups.filter(({ id }) => tabs.some(({ groupId }) => groupId === id));
