import type { CompanionConfig } from "./companionConfig";

/** The companion and the spoken onboarding. */

interface Conversation {
  conversationId: string;
}
type Details = Record<string, unknown>;
interface Answer {
  ok?: boolean;
  error?: string;
  data?: unknown;
}

export interface VoiceRequests {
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

export interface VoiceEvents {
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
