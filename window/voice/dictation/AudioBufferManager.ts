import { getErrorMessage, LogCategory, logger } from "../../core";

const MAX_BUFFER_SIZE = 100;

/** Collects audio while a session is opening, and then sends it to the host in the right order. */
export class AudioBufferManager {
  /** null once chunks are sent directly */
  private buffer: { data: string; timestamp: number }[] | null = [];

  constructor(private readonly sessionId: string) {}

  get bufferSize(): number {
    return this.buffer?.length ?? 0;
  }

  addChunk(data: string): void {
    if (!this.buffer) return this.send(data);
    this.buffer.push({ data, timestamp: Date.now() });
    if (this.buffer.length <= MAX_BUFFER_SIZE) return;
    const dropped = this.buffer.shift();
    logger.warn(
      LogCategory.VOICE,
      "AudioBufferManager: Buffer overflow, dropped chunk from {}",
      dropped?.timestamp,
    );
  }

  /** Synchronous, so that no chunk and no commit can get in between. The host handles requests in order. */
  switchToDirectStreaming(): void {
    for (const { data } of this.buffer ?? []) this.send(data);
    this.buffer = null;
  }

  private send(data: string): void {
    window.hostAPI
      .realtimeStreamAudio(this.sessionId, data)
      .catch((error) =>
        logger.error(
          LogCategory.VOICE,
          "AudioBufferManager: Error streaming chunk: {}",
          getErrorMessage(error),
        ),
      );
  }
}
