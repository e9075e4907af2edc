/** The direction of a tab strip: "x" for a row, "y" for a column. */
export type Axis = "x" | "y";

/** The start, end and centre of an element along the strip. */
export function axisRect(rect: DOMRect, axis: Axis): { start: number; end: number; centre: number } {
  const [start, size] = axis === "x" ? [rect.left, rect.width] : [rect.top, rect.height];
  return { start, end: start + size, centre: start + size / 2 };
}

export const coordinateOf = (event: { clientX: number; clientY: number }, axis: Axis): number =>
  axis === "x" ? event.clientX : event.clientY;

export const greatestEnd = (elements: readonly Element[], axis: Axis): number =>
  Math.max(...elements.map((element) => axisRect(element.getBoundingClientRect(), axis).end));
