import { type KeyboardEvent, useState } from "react";

const SETTLING_MS = 600;

/**
 * A key handler for a question that appears while the user may be typing. Enter and Space only press a button
 * once the user has paused for a moment.
 */
export function useSettledKeys() {
  const [state] = useState(() => ({ lastKey: Date.now() }));
  return (event: KeyboardEvent) => {
    const hasRested = Date.now() - state.lastKey >= SETTLING_MS && !event.repeat;
    if (hasRested || !(event.key.length === 1 || event.key === "Enter")) return;
    state.lastKey = Date.now();
    if (event.target instanceof HTMLInputElement) return;
    event.preventDefault();
    event.stopPropagation();
  };
}
