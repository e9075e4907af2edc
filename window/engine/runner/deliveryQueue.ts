export interface DeliveryQueue {
  /** Runs the step at once, or after the earlier ones if they haven't finished. */
  push(step: () => unknown): void;
  /** resolves when no step is left */
  settled(): Promise<void>;
}

/** Handles a request's events in their order, although some of them take time. */
export function createDeliveryQueue(onFailure: (error: unknown) => void): DeliveryQueue {
  const waiting: (() => unknown)[] = [];
  let isRunning = false;
  let run = Promise.resolve();

  async function runAll(): Promise<void> {
    isRunning = true;
    for (let step = waiting.shift(); step; step = waiting.shift()) {
      try {
        const work = step();
        if (work instanceof Promise) await work;
      } catch (error) {
        onFailure(error);
      }
    }
    isRunning = false;
  }

  return {
    push: (step) => {
      waiting.push(step);
      if (!isRunning) run = runAll();
    },
    settled: async () => {
      while (isRunning) await run;
    },
  };
}
