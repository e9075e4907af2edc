import { Worker } from "node:worker_threads";

/** For calls that hold the loop meanwhile. */
const MOST_HELD_MS = 1000;
/** Longer than a slow network or a disk that was asleep mostly takes. Who waits here holds up nobody. */
const PATIENCE_MS = 5000;
/** For calls that can't hold the loop. */
const TRUSTED_MS = 200;
/** Calls that wait for one disk leave threads for all others. */
const MOST_CALLS = 2;

type Turns = <Result>(call: () => Promise<Result>) => Promise<Result>;

/** Lets no more than so many calls run at once. */
export function createTurns(most: number): Turns {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (call) => {
    if (running === most) await new Promise<void>((begin) => waiting.push(begin));
    else running++;
    try {
      return await call();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}

const TOUCH = `
const { statfsSync, statSync } = require("node:fs");
const { parentPort } = require("node:worker_threads");
parentPort.on("message", ({ path, isRemembered, number, hasAnswered }) => {
  try {
    (isRemembered ? statSync : statfsSync)(path);
  } catch {}
  Atomics.store(hasAnswered, 0, 1);
  Atomics.notify(hasAnswered, 0);
  parentPort.postMessage(number);
});`;

/** Knows whether a disk answers, from a thread that touches it and may have to wait for it. */
export class TouchedDisk {
  readonly inTurn = createTurns(MOST_CALLS);
  private readonly thread: Worker;
  private touches = 0;
  /** its last touch is waiting, and so would whoever holds the loop for it */
  private isSilent = false;
  /** it has been silent for so long that nobody waits any more */
  private isLost = false;
  private isUnknown = false;
  private answeredAt = Number.NEGATIVE_INFINITY;
  private answer?: Promise<void>;
  private hear = () => {};

  constructor(
    readonly top: string,
    touch = TOUCH,
  ) {
    this.thread = new Worker(touch, { eval: true, execArgv: [] }).on("message", (number: number) => {
      if (number === this.touches) this.isSilent = false;
      this.isLost = false;
      this.answeredAt = performance.now();
      this.hear();
    });
    // Without a thread, it's trusted.
    this.thread.on("error", () => {
      this.isUnknown = true;
      this.hear();
    });
    this.thread.unref();
  }

  /**
   * Holds the loop until it answers, but not for long. `isRemembered`: what the system has just read there it tells
   * again without asking the disk.
   */
  answersNow(path: string, isRemembered: boolean): boolean {
    if (this.isUnknown) return true;
    if (!this.isSilent) {
      const hasAnswered = this.touch(path, isRemembered);
      this.isSilent = Atomics.wait(hasAnswered, 0, 0, MOST_HELD_MS) === "timed-out";
    }
    return !this.isSilent;
  }

  async answers(path: string): Promise<boolean> {
    if (this.isUnknown || performance.now() - this.answeredAt < TRUSTED_MS) return true;
    if (this.isLost) return false;
    this.answer ??= new Promise<void>((resolve) => {
      const timer = setTimeout(() => {
        this.isSilent = true;
        this.isLost = true;
        resolve();
      }, PATIENCE_MS);
      this.hear = () => {
        clearTimeout(timer);
        resolve();
      };
      // One that waits already will tell.
      if (!this.isSilent) this.touch(path, false);
    }).finally(() => {
      this.answer = undefined;
    });
    await this.answer;
    return !this.isLost;
  }

  /** It's gone, and whoever waits for it needn't any more. */
  forget(): void {
    void this.thread.terminate();
  }

  private touch(path: string, isRemembered: boolean): Int32Array {
    const hasAnswered = new Int32Array(new SharedArrayBuffer(4));
    this.thread.postMessage({ path, isRemembered, number: ++this.touches, hasAnswered });
    return hasAnswered;
  }
}
