/*
 * Translates a drop target into the index and group for `moveTab`. Indexes count through the order
 * by groups, in which the dragged tab still has its old place.
 */
import { countTabsBeforeGroup, orderTabIdsByGroups } from "../../../chat";
import type { TabsInOrder } from "./dropMarkers";
import type { TabDropTarget } from "./dropTargets";

/** The position and group that a tab gets when it's dropped on this target. */
export function placeOfDroppedTab(
  { tabs, groups }: TabsInOrder,
  target: TabDropTarget,
): { index: number; groupId: string | null } {
  const order = orderTabIdsByGroups(tabs, groups);
  const groupOf = (tabId: string) => {
    const groupId = tabs.find(({ id }) => id === tabId)?.groupId;
    // A `groupId` whose group doesn't exist counts as no group.
    return groups.some(({ id }) => id === groupId) ? (groupId ?? null) : null;
  };
  if (target.type === "tab") {
    const index = order.indexOf(target.id) + (target.position === "right" ? 1 : 0);
    return { index, groupId: groupOf(target.id) };
  }
  const groupId = target.type === "group" ? target.id : target.groupId;
  const last = order.findLastIndex((id) => groupOf(id) === groupId);
  if (last >= 0) return { index: last + 1, groupId };
  // Nothing to follow: an empty group starts after the tabs of the groups before it, and ungrouped
  // tabs start at the very end.
  return { index: groupId ? countTabsBeforeGroup(tabs, groups, groupId) : order.length, groupId };
}
