import { type SessionFailure, VoiceErrorCode } from "../../../contract";
import { getErrorMessage } from "../../core";
import { createPatience } from "../patience";
import { AudioBufferManager } from "./AudioBufferManager";
import type { DictatedText } from "./composerWriter";
import type { DictationSegment } from "./DictationSegment";

/** Where a session's text goes: into a chat's composer, or to a segment of system-wide dictation. */
export type Route =
  | { text: DictatedText; write(transcript: string): void; segment?: undefined }
  | { segment: DictationSegment; text?: undefined };

interface SessionListener {
  live(session: LiveSession): void;
  failed(session: LiveSession, failure: SessionFailure): void;
  noTranscript(session: LiveSession): void;
}

let lastStart = 0;

/** A speech session of the host. `audio` and `commit` can be used while the session is still opening. */
export class LiveSession {
  readonly id: string;
  readonly audio: AudioBufferManager;
  isOpen = false;
  /** the host has speech that it hasn't transcribed yet */
  isPending = false;
  private tellLost: (isLost: boolean) => void = () => {};
  /** answered when the session ends: whether words that the user had spoken were lost or discarded */
  readonly isLost = new Promise<boolean>((resolve) => (this.tellLost = resolve));
  private hasEnded = false;
  private isCommitted = false;
  private waitMs: number | undefined;
  private readonly patience = createPatience(() => this.listener.noTranscript(this));

  constructor(
    readonly route: Route,
    private readonly listener: SessionListener,
  ) {
    lastStart = Math.max(Date.now(), lastStart + 1);
    this.id = `session_${lastStart}`;
    this.audio = new AudioBufferManager(this.id);
    this.guard(async () => {
      const { success, error, errorCode } = await window.hostAPI.realtimeStartSession(this.id);
      if (this.hasEnded) return;
      if (!success) return listener.failed(this, { error: error || "Failed to start session", errorCode });
      this.isOpen = true;
      this.audio.switchToDirectStreaming();
      if (this.isCommitted) this.commit(this.waitMs);
      listener.live(this);
    });
  }

  /** `waitMs` limits the wait for the final text if the host has nothing left to transcribe. */
  commit(waitMs?: number): void {
    this.isCommitted = true;
    this.waitMs = waitMs;
    this.patience.renew();
    if (!this.isOpen) return;
    this.guard(async () => {
      const { pending } = await window.hostAPI.realtimeCommitAudio(this.id);
      // Recognition that starts only after the recording takes several seconds, so the limit is dropped.
      this.isPending = pending;
      if (pending) this.waitMs = undefined;
      this.keepWaiting();
    });
  }

  /** Waits longer whenever text arrives, because the service is slow but still working. */
  keepWaiting(): void {
    if (this.isCommitted && !this.hasEnded) this.patience.renew(this.waitMs);
  }

  end(isLost = false): void {
    this.hasEnded = true;
    this.tellLost(isLost);
    this.patience.end();
    window.hostAPI.realtimeEndSession(this.id).catch(() => {});
  }

  private guard(step: () => Promise<void>): void {
    step().catch((error) => {
      const failure = { error: getErrorMessage(error), errorCode: VoiceErrorCode.INTERNAL_ERROR };
      if (!this.hasEnded) this.listener.failed(this, failure);
    });
  }
}
