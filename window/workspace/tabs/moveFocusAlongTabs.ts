import type { KeyboardEvent } from "react";

const STEPS: Record<string, (index: number, last: number) => number> = {
  ArrowRight: (index, last) => (index === last ? 0 : index + 1),
  ArrowDown: (index, last) => (index === last ? 0 : index + 1),
  ArrowLeft: (index, last) => (index === 0 ? last : index - 1),
  ArrowUp: (index, last) => (index === 0 ? last : index - 1),
  Home: () => 0,
  End: (_index, last) => last,
};

/** The arrow keys move the focus from tab to tab. Delete closes the focused tab. */
export function moveFocusAlongTabs(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const index = tabs.indexOf(event.target as HTMLElement);
  if (index < 0 || event.ctrlKey || event.altKey || event.metaKey) return;
  if (event.key === "Delete") {
    // The focus moves to a neighbour first, since it would be lost with the closed tab.
    (tabs[index + 1] ?? tabs[index - 1])?.focus();
    tabs[index].parentElement?.querySelector<HTMLElement>("[data-tab-actions]")?.click();
  } else if (STEPS[event.key]) tabs[STEPS[event.key](index, tabs.length - 1)].focus();
  else return;
  event.preventDefault();
}
