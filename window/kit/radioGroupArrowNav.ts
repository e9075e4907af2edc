import type { KeyboardEvent } from "react";

const steps: Record<string, 1 | -1> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** The radio button to which an arrow key moves. The group's key handler then has to focus and select it. */
export function radioGroupArrowNav(
  event: KeyboardEvent<HTMLElement>,
): { index: number; button: HTMLButtonElement } | undefined {
  const step = steps[event.key];
  if (!step) return;
  event.preventDefault();
  const radios = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('[role="radio"]')];
  if (!radios.length) return;
  const focused = radios.indexOf(document.activeElement as HTMLButtonElement);
  const start = focused < 0 && step < 0 ? 0 : focused;
  const index = (start + step + radios.length) % radios.length;
  const button = radios[index];
  return button.disabled ? undefined : { index, button };
}
