export interface Throttle {
  /** Runs `work` now, or at the end of the pause if it ran less than `pauseMs` ago. */
  call(): void;
  stop(): void;
}

export function createThrottle(pauseMs: number, work: () => void): Throttle {
  let pause: NodeJS.Timeout | undefined;
  let isWanted = false;
  const call = () => {
    isWanted = true;
    if (pause) return;
    isWanted = false;
    pause = setTimeout(() => {
      pause = undefined;
      if (isWanted) call();
    }, pauseMs).unref();
    work();
  };
  return { call, stop: () => clearTimeout(pause) };
}
