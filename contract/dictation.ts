/** Dictation: live sessions, the system-wide shortcut, and the history of what was dictated with it. */

export const VoiceErrorCode = {
  INVALID_KEY: "VOICE_INVALID_KEY",
  SESSION_NOT_FOUND: "VOICE_SESSION_NOT_FOUND",
  SESSION_NOT_CONNECTED: "VOICE_SESSION_NOT_CONNECTED",
  GATEWAY_REJECTED: "VOICE_GATEWAY_REJECTED",
  INTERNAL_ERROR: "VOICE_INTERNAL_ERROR",
} as const;
export type VoiceErrorCode = (typeof VoiceErrorCode)[keyof typeof VoiceErrorCode];

export const GLOBAL_DICTATION_HOOK_ERRORS = [
  "SERVICE_NOT_INITIALIZED",
  "HOOK_UNAVAILABLE",
  "KEY_HELPER_STOPPED",
  "NOT_ENABLED",
  "RECORDER_BUSY",
  "RECORDING_TIMED_OUT",
  "CANCELLED",
  "ACCESSIBILITY_PERMISSION_REQUIRED",
  "INJECTION_FAILED",
] as const;
type GlobalDictationHookError = (typeof GLOBAL_DICTATION_HOOK_ERRORS)[number];

/** Without an `errorCode`, the shortcut works or is switched off. */
export interface HookStatus {
  errorCode?: GlobalDictationHookError;
  /** why the shortcut can't be watched, if that is known */
  cause?: "wayland" | "noDisplay";
}

export interface RecordedShortcut {
  success: boolean;
  /** key names joined by "+" */
  shortcut?: string;
  errorCode?: GlobalDictationHookError;
}

type DictationStatus = "recording" | "queued" | "transcribing" | "done" | "silent" | "failed";

export interface DictationHistoryEntry {
  id: string;
  /** ISO 8601 */
  startedAt: string;
  durationMs: number;
  status: DictationStatus;
  transcript?: string;
  /** only while the recording is kept */
  audioPath?: string;
}

export interface DictationDeleteResult {
  ok: boolean;
  deleted: number;
  /** how many entries stay because they are still in progress */
  kept: number;
  error?: string;
}

/** Why a dictation wasn't typed. */
export type DictationNotice = "recovered" | "late" | "failed" | "notPasted" | "noPasteKeys" | "noClipboard";

interface OfSession {
  sessionId: string;
}
export interface SessionFailure {
  error?: string;
  errorCode?: VoiceErrorCode;
}

export interface DictationRequests {
  /** the host uses its own keys and ignores `apiKey` */
  "realtime-start-session"(
    sessionId: string,
    options?: { apiKey?: string },
  ): { success: boolean } & SessionFailure;
  "realtime-stream-audio"(sessionId: string, chunk: string): void;
  /** One final text or one error follows. `pending`: there was speech, which takes a while to write down. */
  "realtime-commit-audio"(sessionId: string): { pending: boolean };
  "realtime-clear-audio"(sessionId: string): void;
  "realtime-end-session"(sessionId: string): void;
  "realtime-get-session-state"(sessionId: string): "listening" | "committed" | null;
  "realtime-get-active-sessions"(): string[];

  "global-dictation:get-state"(): { enabled: boolean; isReady: boolean; isHolding: boolean };
  "global-dictation:hook-status"(): HookStatus;
  "global-dictation:enable"(shortcut: string): void;
  "global-dictation:disable"(): void;
  "global-dictation:record-shortcut"(): RecordedShortcut;
  "global-dictation:cancel-record-shortcut"(): void;
  "global-dictation:inject"(text: string): void;
  "global-dictation:request-permission"(): { granted: boolean };

  "dictation:history-list"(): DictationHistoryEntry[];
  "dictation:history-retranscribe"(entryId: string): { success: boolean };
  /** deletes every finished entry if there is no list */
  "dictation:history-delete"(entryIds?: string[]): DictationDeleteResult;
}

export interface DictationMessages {
  "global-dictation:transcript-from-renderer"(text: string): void;
  "global-dictation:partial-from-renderer"(text: string): void;
  "global-dictation:error-from-renderer"(message: string): void;
  "global-dictation:host-ready"(): void;
  "dictation:segment-begin"(segment: { segmentId: string; startedAt: string }): void;
  "dictation:segment-chunk"(chunk: { segmentId: string; base64Pcm: string }): void;
  "dictation:segment-end"(segment: { segmentId: string; durationMs: number; peak: number }): void;
  "dictation:segment-discard"(segment: { segmentId: string }): void;
  "dictation:live-final"(segment: { segmentId: string; transcript: string }): void;
}

export interface DictationEvents {
  "realtime-state-change"(payload: OfSession): void;
  "realtime-speech-started"(payload: OfSession): void;
  "realtime-speech-stopped"(payload: OfSession): void;
  "realtime-transcription"(payload: OfSession & { type: "input" | "output"; transcript: string }): void;
  /** `delta` is the whole text so far */
  "realtime-transcription-delta"(payload: OfSession & { type: "input" | "output"; delta: string }): void;
  "realtime-error"(payload: OfSession & SessionFailure): void;

  "global-dictation:hook-status-changed"(status: HookStatus): void;
  "global-dictation:record-progress"(progress: { tokens: string[] }): void;
  "global-dictation:start"(options?: { vantreApiKey: string }): void;
  "global-dictation:stop"(): void;
  /** another key was pressed during the hold, so the user meant another shortcut */
  "global-dictation:discard"(): void;
  "global-dictation:transcript"(payload: { text: string }): void;
  "global-dictation:partial"(payload: { text: string }): void;
  "global-dictation:error"(payload: { message: string; errorCode?: GlobalDictationHookError }): void;
  "dictation:history-changed"(): void;
  "dictation:notice"(notice: DictationNotice): void;
}

const SPACELESS = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3001-\u303f\uff01-\uff65]`;
const GAP = new RegExp(`(?<=${SPACELESS})\\s+(?=${SPACELESS})`, "gu");

/**
 * Removes spaces and line breaks between Chinese or Japanese characters. These languages have none, but the parts of a
 * transcript are joined with them.
 */
export const closeGaps = (transcript: string): string => transcript.replace(GAP, "");
