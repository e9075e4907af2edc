import type { Tab, TabGroup } from "./types";

/** The order of tabs in a tab strip: group by group, then the tabs without a group. */

const byPosition = (groups: readonly TabGroup[]): TabGroup[] =>
  groups.toSorted((a, b) => a.position - b.position);

export const isUngroupedTab = ({ groupId }: Tab, groupIds: ReadonlySet<string>): boolean =>
  !groupId || !groupIds.has(groupId);

export function orderTabIdsByGroups(tabs: readonly Tab[], groups: readonly TabGroup[]): string[] {
  const groupIds = new Set(groups.map(({ id }) => id));
  const grouped = byPosition(groups).flatMap(({ id }) => tabs.filter(({ groupId }) => groupId === id));
  return [...grouped, ...tabs.filter((tab) => isUngroupedTab(tab, groupIds))].map(({ id }) => id);
}

/** The number of tabs before the group. For an unknown group, the number of all grouped tabs. */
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

/** Leaves out browser tabs that are shown beside their chat. */
export const orderVisibleTabIds = (
  paneTabs: readonly Tab[],
  groups: readonly TabGroup[],
  dockedIds: ReadonlySet<string>,
): string[] =>
  orderTabIdsByGroups(
    paneTabs.filter(({ id }) => !dockedIds.has(id)),
    groups,
  );

export const withoutEmptyGroups = (groups: readonly TabGroup[], tabs: readonly Tab[]): TabGroup[] =>
  groups.filter(({ id }) => tabs.some(({ groupId }) => groupId === id));
