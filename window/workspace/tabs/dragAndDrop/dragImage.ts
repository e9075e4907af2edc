const MAX_WIDTH = 190;

/** Shows a copy of the dragged element at the pointer, without its buttons and no wider than a tab. */
export function setTabDragImage(data: DataTransfer, element: HTMLElement): void {
  const copy = element.cloneNode(true) as HTMLElement;
  for (const actions of copy.querySelectorAll<HTMLElement>("[data-tab-actions]")) actions.hidden = true;
  Object.assign(copy.style, {
    position: "fixed",
    top: "-9999px",
    left: "-9999px",
    width: `${Math.min(element.offsetWidth || MAX_WIDTH, MAX_WIDTH)}px`,
    minWidth: "0",
    overflow: "hidden",
    transform: "none",
    animation: "none",
    opacity: "1",
    pointerEvents: "none",
    borderRadius: "5px",
    borderRight: "1px solid var(--vantre-unifiedUi-border)",
    borderBottom: "1px solid var(--vantre-unifiedUi-border)",
  });
  document.body.append(copy);
  data.setDragImage(copy, 0, 0);
  requestAnimationFrame(() => copy.remove());
}
