import { decodePcm16 } from "../capture/pcm16";

/**
 * One hold of system-wide dictation. The host records it, so that it can be transcribed later if the live session
 * fails.
 */
export class DictationSegment {
  private readonly id = `seg_${crypto.randomUUID()}`;
  private readonly startedAt = Date.now();
  private readonly finals: string[] = [];
  private readonly host = window.hostAPI.dictationQueue;
  private hasAudio = false;
  private peak = 0;

  constructor() {
    this.host.segmentBegin(this.id, new Date(this.startedAt).toISOString());
  }

  addChunk(chunk: string): void {
    this.hasAudio = true;
    for (const sample of decodePcm16(chunk)) this.peak = Math.max(this.peak, Math.abs(sample));
    this.host.segmentChunk(this.id, chunk);
  }

  end(): void {
    this.host.segmentEnd(this.id, Date.now() - this.startedAt, this.peak);
  }

  discard(): void {
    this.host.segmentDiscard(this.id);
  }

  /** Ends the segment after a failure, but keeps what was recorded. */
  breakOff(): void {
    if (this.hasAudio) this.end();
    else this.discard();
  }

  keepFinal(transcript: string): void {
    if (transcript.trim()) this.finals.push(transcript.trim());
  }

  sendFinals(): void {
    this.host.liveFinal(this.id, this.finals.join(" "));
  }
}
