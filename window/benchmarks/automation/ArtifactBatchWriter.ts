/**
 * Queues writes and hands them to the given function in groups. Each new write restarts the 100 ms
 * wait, but the tenth queued write sends the group at once, so a steady flow can't postpone it
 * forever.
 */
type Write = [runUid: string, relativePath: string, content: string];

/** Collects the small files of chats that finish at about the same time. A failed write isn't repeated. */
export class ArtifactBatchWriter {
  private batch: Write[] = [];
  private batchTimeout?: ReturnType<typeof setTimeout>;
  private readonly batchSize = 10;
  private readonly batchDelay = 100;

  constructor(private readonly writeFunction: (...write: Write) => Promise<unknown>) {}

  write(...write: Write): void {
    this.batch.push(write);
    clearTimeout(this.batchTimeout);
    if (this.batch.length >= this.batchSize) void this.processBatch();
    else this.batchTimeout = setTimeout(() => this.processBatch(), this.batchDelay);
  }

  flush(): Promise<void> {
    return this.processBatch();
  }

  getStatus(): { batchSize: number; hasTimeout: boolean } {
    return { batchSize: this.batch.length, hasTimeout: this.batchTimeout !== undefined };
  }

  async processBatch(): Promise<void> {
    clearTimeout(this.batchTimeout);
    this.batchTimeout = undefined;
    // The splice empties the queue before the await, so writes that arrive meanwhile form a new
    // batch. A rejected write doesn't stop the others.
    await Promise.allSettled(this.batch.splice(0).map((write) => this.writeFunction(...write)));
  }
}
