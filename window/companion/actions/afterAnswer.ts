import { whenRested } from "../../keyboard";

let waiting: (() => unknown)[] = [];

/** Delays a step that would end the conversation until the companion has finished speaking. */
export const afterAnswer = (step: () => unknown): void => void waiting.push(step);

export function finishActions(): void {
  const steps = waiting;
  waiting = [];
  if (steps.length === 0) return;
  void whenRested().then(() => {
    for (const step of steps) step();
  });
}
