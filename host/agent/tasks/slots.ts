/** Limits how much work runs at the same time. Callers wait in line for a free slot. */
export class Slots {
  private taken = 0;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly most: () => number) {}

  /** Waits for a free slot, and returns the function that frees it again. */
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
