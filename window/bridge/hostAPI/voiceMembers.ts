/*
 * Connects the window's voice functions to the host: requests for actions that return an answer,
 * messages for reports that don't, and subscriptions for what the host announces. The realtime
 * events come as on and off pairs, each backed by one shared object, while the other events have a
 * single subscribing function. Audio and transcripts pass through as the caller gives them;
 * nothing is recorded, encoded or stored here.
 */
import type { Channels } from "../channels";

/** Dictation in a chat and in other programs, and the voice companion. */
export function voiceMembers(channels: Channels, isDictationWindow: boolean) {
  // The functions given to projected turn a payload into an array of the values of interest: the
  // error event gives its message and errorCode, and stop gives an empty array. Apart from the one
  // for start, which has a fallback object, those that read fields do so directly and would throw
  // if the payload were missing.
  const { request, message, bare, subscription, projected, rawSubscription } = channels;
  // As in fileMembers, one object per event supplies both members, here named on and off. Creating
  // a second object for the off member would separate it from the listeners that were added.
  const stateChange = bare("realtime-state-change");
  const speechStarted = bare("realtime-speech-started");
  const speechStopped = bare("realtime-speech-stopped");
  const transcription = bare("realtime-transcription");
  const transcriptionDelta = bare("realtime-transcription-delta");
  const error = bare("realtime-error");
  return {
    realtimeStartSession: request("realtime-start-session"),
    realtimeStreamAudio: request("realtime-stream-audio"),
    realtimeCommitAudio: request("realtime-commit-audio"),
    realtimeClearAudio: request("realtime-clear-audio"),
    realtimeEndSession: request("realtime-end-session"),
    realtimeGetSessionState: request("realtime-get-session-state"),
    realtimeGetActiveSessions: request("realtime-get-active-sessions"),
    onRealtimeStateChange: stateChange.add,
    offRealtimeStateChange: stateChange.remove,
    onRealtimeSpeechStarted: speechStarted.add,
    offRealtimeSpeechStarted: speechStarted.remove,
    onRealtimeSpeechStopped: speechStopped.add,
    offRealtimeSpeechStopped: speechStopped.remove,
    onRealtimeTranscription: transcription.add,
    offRealtimeTranscription: transcription.remove,
    onRealtimeTranscriptionDelta: transcriptionDelta.add,
    offRealtimeTranscriptionDelta: transcriptionDelta.remove,
    onRealtimeError: error.add,
    offRealtimeError: error.remove,

    globalDictation: {
      isDictationWindow,
      getState: request("global-dictation:get-state"),
      getHookStatus: request("global-dictation:hook-status"),
      onHookStatusChanged: subscription("global-dictation:hook-status-changed"),
      enable: request("global-dictation:enable"),
      disable: request("global-dictation:disable"),
      recordShortcut: request("global-dictation:record-shortcut"),
      cancelRecordShortcut: request("global-dictation:cancel-record-shortcut"),
      onRecordProgress: projected("global-dictation:record-progress", (progress) => [progress.tokens]),
      inject: request("global-dictation:inject"),
      requestPermission: request("global-dictation:request-permission"),
      sendTranscript: message("global-dictation:transcript-from-renderer"),
      sendPartial: message("global-dictation:partial-from-renderer"),
      sendError: message("global-dictation:error-from-renderer"),
      signalHostReady: message("global-dictation:host-ready"),
      onStart: projected("global-dictation:start", (options) => [options || { vantreApiKey: "" }]),
      onStop: projected("global-dictation:stop", () => []),
      onDiscard: projected("global-dictation:discard", () => []),
      onTranscript: projected("global-dictation:transcript", (payload) => [payload.text]),
      onPartial: projected("global-dictation:partial", (payload) => [payload.text]),
      onError: projected("global-dictation:error", (payload) => [payload.message, payload.errorCode]),
    },
    dictationQueue: {
      // Opens the group of messages about one segment. The segmentId is the only field that they
      // all share, so the caller must use the same one from the beginning to the end or discard.
      segmentBegin: (segmentId: string, startedAt: string) =>
        message("dictation:segment-begin")({ segmentId, startedAt }),
      // The audio must already be base64 text. The message holds no position within the segment,
      // so the order of the chunks is known only from the order of the calls.
      segmentChunk: (segmentId: string, base64Pcm: string) =>
        message("dictation:segment-chunk")({ segmentId, base64Pcm }),
      // The duration and the peak come from the caller and aren't checked or calculated here.
      segmentEnd: (segmentId: string, durationMs: number, peak: number) =>
        message("dictation:segment-end")({ segmentId, durationMs, peak }),
      // Sends the id alone, without the duration and peak that segmentEnd reports.
      segmentDiscard: (segmentId: string) => message("dictation:segment-discard")({ segmentId }),
      // Links a transcript to its segment by the id, since the message says nothing else about the
      // audio.
      liveFinal: (segmentId: string, transcript: string) =>
        message("dictation:live-final")({ segmentId, transcript }),
    },
    dictationHistory: {
      list: request("dictation:history-list"),
      reTranscribe: request("dictation:history-retranscribe"),
      deleteEntries: request("dictation:history-delete"),
      onChanged: projected("dictation:history-changed", () => []),
      onNotice: subscription("dictation:notice"),
    },
    speech: {
      getStatus: request("speech:status"),
      onStatusChanged: subscription("speech:status-changed"),
      testListening: request("speech:test-listening"),
    },
    companion: {
      recordSuggestion: request("companion:record-suggestion"),
      observeEvent: request("companion:observe-event"),
      getContextBlock: request("companion:get-context-block"),
      getRecentOutcomes: request("companion:get-recent-outcomes"),
      acknowledgeNudge: request("companion:nudge-acknowledged"),
      getProjectContext: request("companion:get-project-context"),
      getActiveNudge: request("companion:get-active-nudge"),
      onProactiveNudge: rawSubscription("companion:proactive-nudge"),
    },
    companionCancelResponse: request("companion:cancel-response"),
  };
}
