/** Whether an element's upper and lower ends are in view, or cut off by a scrolled area or the window's edge. */
interface View {
  start: boolean;
  end: boolean;
  /** the element is taller than the visible area */
  isTooTall: boolean;
}

export function viewOf(element: HTMLElement | null): View {
  if (!element?.checkVisibility({ visibilityProperty: true }))
    return { start: false, end: false, isTooTall: false };
  const view = { start: true, end: true, isTooTall: false };
  const { top, bottom } = element.getBoundingClientRect();
  const cutAt = (from: number, to: number) => {
    view.start &&= top >= from - 1 && top < to;
    view.end &&= bottom <= to + 1 && bottom > from;
    view.isTooTall ||= bottom - top > to - from + 1;
  };
  for (let area = element.parentElement; area; area = area.parentElement) {
    if (getComputedStyle(area).overflowY === "visible") continue;
    const edges = area.getBoundingClientRect();
    cutAt(edges.top, edges.bottom);
  }
  cutAt(0, window.innerHeight);
  return view;
}
