import { whenRested } from "../../keyboard";

let waiting: (() => unknown)[] = [];

/** For what would end the conversation: it's done once the companion has said what it had to say. */
export const afterAnswer = (step: () => unknown): void => void waiting.push(step);

export function finishActions(): void {
  const steps = waiting;
  waiting = [];
  if (steps.length === 0) return;
  void whenRested().then(() => {
    for (const step of steps) step();
  });
}
