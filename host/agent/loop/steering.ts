import type { ContentBlock } from "../../../contract";

export interface Injection {
  id: string;
  blocks: ContentBlock[];
  /** the words as the user typed them, when the message is a user's */
  typed?: string;
}

/** Messages that the user sends into a running loop. They enter it between two calls of the model. */
export class Steering {
  private pending: Injection[] = [];
  private interrupt: (() => void) | undefined;
  private urgent = false;

  add(injection: Injection): void {
    this.pending.push(injection);
  }

  cancelAll(): void {
    this.pending = [];
    this.urgent = false;
  }

  /** Breaks off the model's answer or the running tools, so that the messages enter now. */
  deliverNow(): void {
    if (!this.pending.length) return;
    this.urgent = true;
    this.interrupt?.();
  }

  /** Names what a message may break off at present. */
  during(interrupt: () => void): () => void {
    this.interrupt = interrupt;
    if (this.urgent) interrupt();
    return () => {
      this.interrupt = undefined;
    };
  }

  take(): Injection[] {
    this.urgent = false;
    return this.pending.splice(0);
  }

  get isEmpty(): boolean {
    return this.pending.length === 0;
  }
}
