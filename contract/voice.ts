import type { CompanionConfig } from "./companionConfig";

/** Speech: sessions in a chat, system-wide dictation, the companion, speech playback and the spoken onboarding. */

interface Conversation {
  conversationId: string;
}
type Details = Record<string, unknown>;
interface Answer {
  ok?: boolean;
  error?: string;
  data?: unknown;
}
interface SpeechPayload {
  sessionId: string;
  [field: string]: unknown;
}

export interface VoiceRequests {
  "realtime-start-session"(
    sessionId: string,
    options: { apiKey: string },
  ): { success: boolean; error?: string; errorCode?: string };
  "realtime-stream-audio"(sessionId: string, chunk: unknown): void;
  "realtime-commit-audio"(sessionId: string): void;
  "realtime-clear-audio"(sessionId: string): void;
  "realtime-end-session"(sessionId: string): void;
  "realtime-get-session-state"(sessionId: string): unknown;
  "realtime-get-active-sessions"(): unknown;

  "global-dictation:get-state"(): unknown;
  "global-dictation:hook-status"(): unknown;
  "global-dictation:enable"(shortcut: string): void;
  "global-dictation:disable"(): void;
  "global-dictation:record-shortcut"(): string | null;
  "global-dictation:cancel-record-shortcut"(): void;
  "global-dictation:inject"(text: string): void;
  "global-dictation:request-permission"(): unknown;
  "dictation:history-list"(): unknown[];
  "dictation:history-retranscribe"(entryId: string): unknown;
  "dictation:history-delete"(entryIds: string[]): void;

  "companion:start"(options: Details): Answer;
  "companion:append-audio"(input: Conversation & { audio: unknown }): Answer;
  "companion:submit-text"(input: Conversation & { text: string }): Answer;
  "companion:inject-status"(input: Conversation & { note: string; speak: boolean }): Answer;
  "companion:tool-result"(input: Conversation & { callId: string; output: unknown }): Answer;
  "companion:force-commit"(conversation: Conversation): Answer;
  "companion:speculate"(conversation: Conversation): Answer;
  "companion:cancel-speculation"(conversation: Conversation): Answer;
  "companion:realtime-cancel-response"(conversation: Conversation): Answer;
  "companion:request-recap"(conversation: Conversation): Answer;
  "companion:wake-up"(conversation: Conversation): Answer;
  "companion:end"(conversation: Conversation): Answer;
  "companion:cancel-response"(input: unknown): Answer;
  "companion:get-project-context"(query: { projectRoot?: string }): Answer;
  "companion:generate-entry-greeting"(query: Details): Answer;
  "companion:always-allow:list"(): Answer;
  "companion:always-allow:add"(entry: unknown): Answer;
  "companion:always-allow:remove"(entry: unknown): Answer;
  "companion:config:merge"(patch: Partial<CompanionConfig>): Answer;
  "companion:registry-invoke"(report: Details): Answer;
  "companion:t3-status"(report: Details): Answer;
  "companion:get-state"(query?: unknown): Answer;
  "companion:list-features"(query?: unknown): Answer;
  "companion:lookup-feature"(query?: unknown): Answer;
  "companion:list-slash-commands"(query?: unknown): Answer;
  "companion:list-mcp-servers"(query?: unknown): Answer;
  "companion:list-models"(query?: unknown): Answer;
  "companion:push-renderer-state"(state?: unknown): Answer;
  "companion:push-models"(models?: unknown): Answer;
  "companion:build-system-prompt"(query?: unknown): Answer;
  "companion:nudge-acknowledged"(nudge?: unknown): Answer;
  "companion:get-active-nudge"(): Answer;
  "companion:record-suggestion"(suggestion: unknown): Answer;
  "companion:observe-event"(event: unknown): Answer;
  "companion:get-context-block"(query: unknown): Answer;
  "companion:get-recent-outcomes"(query: unknown): Answer;

  "tts:speak"(speech: { text: string; voice?: string }): { ok: boolean; error?: string };
  "tts:cancel"(): void;

  "profile:getCardInputs"(): unknown;
  "profile:clear"(): unknown;
  "profile:deleteDatabase"(): unknown;
  "profile:forgetAllFacts"(): unknown;
  "profile:clearOnboardingFacts"(): unknown;
  "profile:getFactsByKey"(key: string): { value: unknown }[];
  "profile:runProbe"(query: unknown): unknown;
  "profile:setupWorkspace"(request: unknown): unknown;
  "profile:getWorkStyle"(query: unknown): unknown;
  "profile:setWorkStyleAxis"(change: unknown): unknown;
  "profile:clearWorkStyleScope"(scope: unknown): unknown;
  "profile:skipLane"(lane: unknown): unknown;
  "profile:pauseLane"(lane: unknown): unknown;
  "profile:resumeLane"(lane: unknown): unknown;
  "profile:realtime-onboarding-start"(options: unknown): unknown;
  "profile:realtime-onboarding-append-audio"(input: Conversation & { audio: unknown }): unknown;
  "profile:realtime-onboarding-inject-status"(
    input: Conversation & { note: string; speak: boolean },
  ): unknown;
  "profile:realtime-onboarding-force-commit"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-cancel-response"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-clear-probe-facts"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-speculate"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-cancel-speculation"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-end"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-wake-up"(conversation: Conversation): unknown;
  "profile:realtime-onboarding-submit-text"(input: Conversation & { text: string }): unknown;
  "profile:realtime-onboarding-set-output-mode"(mode: unknown): unknown;
  "profile:realtime-onboarding-tool-result"(result: unknown): unknown;
  "profile:realtime-onboarding-deliver-probe-findings"(findings: unknown): unknown;
}

export interface VoiceMessages {
  "global-dictation:transcript-from-renderer"(record: unknown): void;
  "global-dictation:partial-from-renderer"(record: unknown): void;
  "global-dictation:error-from-renderer"(record: unknown): void;
  "global-dictation:host-ready"(): void;
  "dictation:segment-begin"(segment: { segmentId: string; startedAt: number }): void;
  "dictation:segment-chunk"(chunk: { segmentId: string; base64Pcm: string }): void;
  "dictation:segment-end"(segment: { segmentId: string; durationMs: number; peak: number }): void;
  "dictation:segment-discard"(segment: { segmentId: string }): void;
  "dictation:live-final"(segment: { segmentId: string; transcript: string }): void;
}

export interface VoiceEvents {
  "realtime-state-change"(payload: SpeechPayload): void;
  "realtime-speech-started"(payload: SpeechPayload): void;
  "realtime-speech-stopped"(payload: SpeechPayload): void;
  "realtime-transcription"(payload: SpeechPayload): void;
  "realtime-transcription-delta"(payload: SpeechPayload): void;
  "realtime-error"(payload: SpeechPayload & { error?: string; errorCode?: string }): void;

  "global-dictation:hook-status-changed"(status: unknown): void;
  "global-dictation:record-progress"(progress: { tokens: string[] }): void;
  "global-dictation:start"(options?: { vantreApiKey: string }): void;
  "global-dictation:stop"(): void;
  "global-dictation:transcript"(payload: { text: string }): void;
  "global-dictation:partial"(payload: { text: string }): void;
  "global-dictation:error"(payload: { message: string; errorCode?: string }): void;
  "dictation:history-changed"(): void;

  "companion:audio"(payload: unknown): void;
  "companion:audio-done"(payload: unknown): void;
  "companion:user-transcript"(payload: unknown): void;
  "companion:user-transcript-delta"(payload: unknown): void;
  "companion:agent-transcript-delta"(payload: unknown): void;
  "companion:speech-started"(payload: unknown): void;
  "companion:speech-stopped"(payload: unknown): void;
  "companion:action-requested"(payload: unknown): void;
  "companion:ask-heavy-requested"(payload: unknown): void;
  "companion:close-requested"(payload: unknown): void;
  "companion:error"(payload: unknown): void;
  "companion:user-transcript-dropped"(payload: unknown): void;
  "companion:phase"(payload: unknown): void;
  "companion:proactive-nudge"(payload: unknown): void;

  "tts:audio-chunk"(chunk: { audio: string; eventId?: string }): void;
  "tts:audio-done"(payload: unknown): void;
  "tts:session-ready"(payload: { outputSampleRateHz?: number }): void;
  "tts:error"(payload: unknown): void;

  "profile:probeProgress"(payload: unknown): void;
  "profile:realtime-onboarding-audio"(payload: unknown): void;
  "profile:realtime-onboarding-audio-done"(payload: unknown): void;
  "profile:realtime-onboarding-user-transcript"(payload: unknown): void;
  "profile:realtime-onboarding-user-transcript-delta"(payload: unknown): void;
  "profile:realtime-onboarding-agent-transcript-delta"(payload: unknown): void;
  "profile:realtime-onboarding-fact-recorded"(payload: unknown): void;
  "profile:realtime-onboarding-complete"(payload: unknown): void;
  "profile:realtime-onboarding-error"(payload: unknown): void;
  "profile:realtime-onboarding-speech-started"(payload: unknown): void;
  "profile:realtime-onboarding-speech-stopped"(payload: unknown): void;
  "profile:realtime-onboarding-workspace-request"(payload: unknown): void;
  "profile:realtime-onboarding-question-request"(payload: unknown): void;
  "profile:realtime-onboarding-skip-probe"(payload: unknown): void;
}
