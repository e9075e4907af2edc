/*
 * Shows the state of a drag by setting attributes on the strip's elements, without rendering. Each
 * call removes the old markers and sets them anew from the dragged item and the target, so no
 * marker outlives the target it belongs to. A place between two neighbours is marked on both, on
 * the sides that face each other.
 */
import { isUngroupedTab, orderTabIdsByGroups } from "../../../chat";
import { NEW_CHAT_BUTTON } from "../faces/TabPlusButton";
import type { StripTabs } from "../useStripTabs";
import { GROUP_ID, type Side, TAB_ID, type TabDropTarget } from "./dropTargets";
import type { TabDragPayload } from "./tabDragPayload";

/** Attributes with which the styles show the dragged tab and the drop target. */
const MARKERS = [
  "data-drop-position",
  "data-drag-source",
  "data-drop-target",
  "data-empty-drop-target",
  "data-ungrouped-end-target",
  "data-dragover",
] as const;
/**
 * `mark` accepts only names from this list, which is also what `clearDropMarkers` removes. A new
 * marker must be added here.
 */
type Marker = (typeof MARKERS)[number];

export type TabsInOrder = Pick<StripTabs, "tabs" | "groups">;

function clearDropMarkers(strip: Element): void {
  for (const marker of MARKERS)
    for (const element of strip.querySelectorAll(`[${marker}]`)) element.removeAttribute(marker);
}

export function applyDropMarkers(
  strip: Element,
  { tabs, groups }: TabsInOrder,
  dragged: TabDragPayload | null,
  target: TabDropTarget | null,
): void {
  clearDropMarkers(strip);
  if (!dragged) return;
  // Does nothing if the id is missing or no element has it, so callers can pass a neighbour that
  // may not exist. Ids are escaped because they go into a selector.
  const mark = (attribute: string, id: string | undefined, marker: Marker, value = "true") => {
    if (id) strip.querySelector(`[${attribute}="${CSS.escape(id)}"]`)?.setAttribute(marker, value);
  };
  mark(dragged.type === "tab" ? TAB_ID : GROUP_ID, dragged.id, "data-drag-source");
  if (!target) return;

  const groupIds = new Set(groups.map(({ id }) => id));
  const groupOf = (tabId: string | undefined): string | null => {
    const tab = tabs.find(({ id }) => id === tabId);
    return tab?.groupId && !isUngroupedTab(tab, groupIds) ? tab.groupId : null;
  };
  // The dragged tab is left out, so neighbours are those it would have after the move. With a, b,
  // c and b dragged, the right neighbour of a is c.
  const order = orderTabIdsByGroups(tabs, groups).filter((id) => id !== dragged.id);
  // Beyond either end the index finds nothing and the result is undefined.
  const neighbour = (ids: readonly string[], id: string, side: Side) =>
    ids[ids.indexOf(id) + (side === "left" ? -1 : 1)];
  const opposite = (side: Side): Side => (side === "left" ? "right" : "left");

  if (target.type === "end") {
    const { groupId } = target;
    mark("data-end-drop-zone", groupId ?? "ungrouped", "data-drop-target");
    mark("data-plus-button", groupId ?? NEW_CHAT_BUTTON, "data-drop-target");
    if (groupId) mark(GROUP_ID, groupId, "data-dragover");
    else mark("data-ungrouped-zone", "true", "data-ungrouped-end-target");
    // For a null `groupId` this finds the last tab without a group.
    const last = order.findLast((id) => groupOf(id) === groupId);
    mark(TAB_ID, last, "data-drop-position", "right");
  } else if (target.type === "tab") {
    const { id, position } = target;
    const groupId = groupOf(id);
    mark(TAB_ID, id, "data-drop-position", position);
    if (groupId) mark(GROUP_ID, groupId, "data-dragover");
    const beside = neighbour(order, id, position);
    // The neighbour is marked only within the same group; across a border the place belongs to the
    // target's group alone.
    if (beside && groupOf(beside) === groupId) mark(TAB_ID, beside, "data-drop-position", opposite(position));
  } else {
    const { id, position } = target;
    mark(GROUP_ID, id, "data-dragover");
    if (dragged.type === "group") {
      const others = groups.map((group) => group.id).filter((groupId) => groupId !== dragged.id);
      mark(GROUP_ID, id, "data-drop-position", position);
      mark(GROUP_ID, neighbour(others, id, position), "data-drop-position", opposite(position));
    } else {
      const first = order.find((tabId) => groupOf(tabId) === id);
      // Without any tab but the dragged one, the group itself shows the marker.
      if (first) mark(TAB_ID, first, "data-drop-position", "left");
      else mark(GROUP_ID, id, "data-empty-drop-target");
    }
  }
}
