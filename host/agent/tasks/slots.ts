/** A limited number of slots for work at the same time. Callers that find none free wait in line. */
export class Slots {
  private taken = 0;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly most: () => number) {}

  /** Resolves when there is a slot, with the function that gives it back. Rejects when the signal ends the wait. */
  async take(signal: AbortSignal): Promise<() => void> {
    signal.throwIfAborted();
    await new Promise<void>((resolve, reject) => {
      const enter = () => {
        signal.removeEventListener("abort", leave);
        resolve();
      };
      const leave = () => {
        this.waiting.splice(this.waiting.indexOf(enter), 1);
        reject(signal.reason);
      };
      signal.addEventListener("abort", leave, { once: true });
      this.waiting.push(enter);
      this.admit();
    });
    return () => {
      this.taken--;
      this.admit();
    };
  }

  private admit(): void {
    while (this.waiting.length && this.taken < this.most()) {
      this.taken++;
      this.waiting.shift()?.();
    }
  }
}
