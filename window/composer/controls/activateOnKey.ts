import type { KeyboardEvent } from "react";

/** Lets the keyboard press what isn't a button of its own, and not what lies inside it. */
export function activateOnKey(event: KeyboardEvent, action: () => void): void {
  if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
  event.preventDefault();
  action();
}
