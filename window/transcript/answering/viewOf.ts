/** Whether no scrolled area and no edge of the window cuts anything off. */
export function isWhollyInView(element: HTMLElement | null): boolean {
  if (!element?.checkVisibility({ visibilityProperty: true })) return false;
  const { top, bottom } = element.getBoundingClientRect();
  const isWithin = (from: number, to: number) => top >= from - 1 && bottom <= to + 1;
  for (let area = element.parentElement; area; area = area.parentElement) {
    if (getComputedStyle(area).overflowY === "visible") continue;
    const edges = area.getBoundingClientRect();
    if (!isWithin(edges.top, edges.bottom)) return false;
  }
  return isWithin(0, window.innerHeight);
}
