export interface TrailingThrottle {
  /** runs the work once after a pause; more calls during the pause have no effect */
  schedule(): void;
  cancel(): void;
}

export function throttleTrailing(work: () => void, pauseMs: number): TrailingThrottle {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    schedule: () => {
      timer ??= setTimeout(() => {
        timer = undefined;
        work();
      }, pauseMs);
    },
    cancel: () => {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
