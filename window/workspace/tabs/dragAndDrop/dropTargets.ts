import { type Axis, axisRect, greatestEnd } from "./axis";

/** If the tabs stand in a column, "left" means above and "right" below. */
export type Side = "left" | "right";

export type TabDropTarget =
  | { type: "tab"; id: string; position: Side }
  /** a dragged group goes beside this group, a dragged tab into it */
  | { type: "group"; id: string; position: Side }
  /** after the last tab of the group; null means after the last tab without a group */
  | { type: "end"; groupId: string | null };

export const TAB_ID = "data-tab-id";
export const GROUP_ID = "data-group-id";

export const elementsWith = (root: Element, attribute: string): Element[] => [
  ...root.querySelectorAll(`[${attribute}]`),
];

/** The element nearest to the coordinate, and the side of it on which the coordinate lies. */
export function findDropTarget(
  elements: readonly Element[],
  attribute: string,
  coordinate: number,
  axis: Axis,
): { id: string; position: Side } | null {
  const places = elements
    .flatMap((element) => {
      const id = element.getAttribute(attribute);
      return id ? { id, ...axisRect(element.getBoundingClientRect(), axis) } : [];
    })
    .sort((a, b) => a.start - b.start);
  if (places.length === 0) return null;

  const inside = places.find(({ start, end }) => start <= coordinate && coordinate <= end);
  if (inside) return { id: inside.id, position: coordinate < inside.centre ? "left" : "right" };
  const before = places.findLastIndex(({ end }) => end <= coordinate);
  const [previous, next] = [places[before], places[before + 1]];
  if (!previous) return { id: next.id, position: "left" };
  if (!next || coordinate - previous.end <= next.start - coordinate)
    return { id: previous.id, position: "right" };
  return { id: next.id, position: "left" };
}

/** The drop target for a drag over the strip, when the pointer isn't over a tab or group. */
export function resolveTabDropTarget(
  strip: Element,
  dragged: { id: string; type: "tab" | "group" },
  coordinate: number,
  axis: Axis,
): TabDropTarget | null {
  const groups = elementsWith(strip, GROUP_ID);
  if (dragged.type === "group") {
    const others = groups.filter((group) => group.getAttribute(GROUP_ID) !== dragged.id);
    const found = findDropTarget(others, GROUP_ID, coordinate, axis);
    return found && { type: "group", ...found };
  }
  const faces = elementsWith(strip, TAB_ID).filter((face) => face.getAttribute(TAB_ID) !== dragged.id);
  if (faces.length > 0 && coordinate <= greatestEnd(faces, axis)) {
    const found = findDropTarget(faces, TAB_ID, coordinate, axis);
    return found && { type: "tab", ...found };
  }
  const lastGroupEnd = greatestEnd(groups, axis);
  if (coordinate > lastGroupEnd) return { type: "end", groupId: null };
  const last = groups.find((group) => greatestEnd([group], axis) === lastGroupEnd);
  return { type: "end", groupId: last?.getAttribute(GROUP_ID) ?? null };
}
