import { nextTask } from "./nextTask";

const STEP_MS = 12;

/** Runs long work in steps, so that the window still responds. */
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
