import { getErrorMessage, LogCategory, logger } from "../../core";

const MAX_BUFFER_SIZE = 100;

/** Holds a session's audio while the session opens, and hands it to the host in the order of capture. */
export class AudioBufferManager {
  /** nothing once chunks go straight to the session */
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

  /** In one step, so that no chunk and no commit can come in between: the host takes requests in order. */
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
