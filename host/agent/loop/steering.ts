import type { ContentBlock } from "../../../contract";
import type { Progress } from "../../chats/unsentMessages";

export interface Injection {
  id: string;
  blocks: ContentBlock[];
  /** the text as the user typed it, if the message is from the user */
  typed?: string;
}

/**
 * Messages that arrive while the loop runs. The loop adds them to the conversation before its next request to the
 * model.
 */
export class Steering {
  private pending: Injection[] = [];
  private interrupt: (() => void) | undefined;
  private urgent = false;
  /** ids of messages that the model has received, but the window doesn't know of yet */
  private given: string[] = [];
  private written = new AbortController();

  /** `tellQueue` reports each message's progress to the chat's queue, where the message stays until it's "done". */
  constructor(private readonly tellQueue: (id: string, progress: Progress) => void = () => {}) {}

  /** Aborted when the user writes, to end tools that only wait. */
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

  /** Call this once the window knows which messages the model has received. They then belong to the turn. */
  confirm(): void {
    for (const id of this.given.splice(0)) this.tellQueue(id, "done");
  }

  /** Call this when the loop has ended. Messages that weren't confirmed get a turn of their own. */
  end(): void {
    for (const id of this.given.splice(0)) this.tellQueue(id, "waiting");
    this.cancelAll();
  }

  /** Interrupts the model's answer or the running tools, so that the waiting messages are added now. */
  deliverNow(): void {
    if (!this.pending.length) return;
    this.urgent = true;
    this.interrupt?.();
  }

  /** Sets the function by which `deliverNow` interrupts the current work. The returned function removes it. */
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
