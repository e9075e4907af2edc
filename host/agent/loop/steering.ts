import type { ContentBlock } from "../../../contract";
import type { Progress } from "../../chats/unsentMessages";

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
  /** ids of messages that the model was given, until the window has been told */
  private given: string[] = [];
  private written = new AbortController();

  /** `tellQueue` tells the chat's queue how far a message has come. The message stays there until it's "done". */
  constructor(private readonly tellQueue: (id: string, progress: Progress) => void = () => {}) {}

  /** Aborted when the user writes, which ends tools that only wait. */
  get userWrote(): AbortSignal {
    return this.written.signal;
  }

  add(injection: Injection): void {
    if (this.pending.some(({ id }) => id === injection.id)) return;
    this.pending.push(injection);
    this.tellQueue(injection.id, "entering");
    this.written.abort();
  }

  remove(id: string): void {
    this.pending = this.pending.filter((injection) => injection.id !== id);
  }

  cancelAll(): void {
    for (const { id } of this.pending.splice(0)) this.tellQueue(id, "waiting");
    this.urgent = false;
  }

  /** Call this once the window knows which messages the model was given: they are part of the turn then. */
  confirm(): void {
    for (const id of this.given.splice(0)) this.tellQueue(id, "done");
  }

  /** Call this when the loop has ended: messages that aren't part of the turn by then get one of their own. */
  end(): void {
    for (const id of this.given.splice(0)) this.tellQueue(id, "waiting");
    this.cancelAll();
  }

  /** Breaks off the model's answer or the running tools, so that the messages enter now. */
  deliverNow(): void {
    if (!this.pending.length) return;
    this.urgent = true;
    this.interrupt?.();
  }

  /** Sets what `deliverNow` breaks off. The returned function takes that back. */
  during(interrupt: () => void): () => void {
    this.interrupt = interrupt;
    if (this.urgent) interrupt();
    return () => {
      this.interrupt = undefined;
    };
  }

  take(): Injection[] {
    this.urgent = false;
    this.written = new AbortController();
    for (const { id } of this.pending) {
      this.given.push(id);
      this.tellQueue(id, "given");
    }
    return this.pending.splice(0);
  }

  get isEmpty(): boolean {
    return this.pending.length === 0;
  }
}
