import { type Axis, axisRect } from "./axis";

const EDGE_PX = 40;
const STEP_PX = 8;

/** Scrolls the strip while a drag is near one of its ends, so that hidden tabs can be reached. */
export function scrollAtEdges(strip: Element, coordinate: number, axis: Axis): void {
  const { start, end } = axisRect(strip.getBoundingClientRect(), axis);
  const step = coordinate - start < EDGE_PX ? -STEP_PX : end - coordinate < EDGE_PX ? STEP_PX : 0;
  if (step) strip.scrollBy(axis === "x" ? { left: step } : { top: step });
}
