export interface TrailingThrottle {
  /** runs the work once, after the pause; further calls meanwhile do nothing */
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
