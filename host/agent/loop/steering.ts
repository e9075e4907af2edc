import type { ContentBlock } from "../../../contract";
import type { Progress } from "../../chats/unsentMessages";

export interface Injection {
  id: string;
  blocks: ContentBlock[];
  /** the text as the user typed it, if the message is from the user */
  typed?: string;
}

/**
 * The agent loop asks the model, runs the tools that the model calls, and asks again. This class holds the messages
 * that arrive meanwhile. The loop adds them to its next request to the model.
 */
export class Steering {
  private pending: Injection[] = [];
  private interrupt: (() => void) | undefined;
  private urgent = false;
  /** ids of the messages that were sent to the model; Vantre's window doesn't know yet that they were sent */
  private given: string[] = [];
  private written = new AbortController();

  /** `tellQueue` reports each message's progress to the chat's queue, where the message stays until it's "done". */
  constructor(private readonly tellQueue: (id: string, progress: Progress) => void = () => {}) {}

  /**
   * Aborted when a message arrives. A tool that is only waiting for something then ends, so that the model gets the
   * message.
   */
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

  /** Call this once the window knows which messages were sent to the model. They then need no reply of their own. */
  confirm(): void {
    for (const id of this.given.splice(0)) this.tellQueue(id, "done");
  }

  /**
   * Call this when the loop has ended. Messages that weren't sent or weren't confirmed stay in the chat's queue, and
   * get a reply of their own.
   */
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
