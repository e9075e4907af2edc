import { nextTask } from "./nextTask";

const STEP_MS = 12;

/** Does long work piece by piece, so that the window stays quick meanwhile. */
export async function inSteps<Result>(work: Generator<void, Result>): Promise<Result> {
  let since = performance.now();
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
    if (performance.now() - since < STEP_MS) continue;
    await nextTask();
    since = performance.now();
  }
}
