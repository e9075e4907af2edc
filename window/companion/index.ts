/**
 * The companion: somebody to talk or type to beside the chat. The host holds the conversation
 * (`host/voice/conversation/`); this room is its ears, voice and hands. While it's switched off, only the small
 * stores are loaded.
 *
 * - `session/` has the transcript and the window's end of one conversation. The host keeps the histories.
 * - `audio/` plays its voice, and decides from the microphone whose turn it is. The onboarding uses it too.
 * - `actions/` is what it can do in the window: harmless things at once, others after a question.
 * - `guide/` spotlights elements that carry `data-companion-target`, and chooses the tour.
 * - `facts/` reads what the onboarding learnt, and makes a greeting of it.
 * - `onboarding/` is its first conversation, which ends in a new workspace; `orb/` is its body there.
 * - `panel/` shows the talk, which belongs to the window: only the user, or a long silence, ends it.
 * - `settings/` and `logo/` are its other views.
 */
export { CompanionOverlays, VantreChatCornerLogo } from "./CompanionOverlays";
export { ONBOARDING_FLAGS } from "./facts/onboardingFlags";
export { followForgetting } from "./facts/storedCopies";
export { useCompanionCaptionStore } from "./logo/captionStore";
export { useCompanionNudgeStore } from "./nudgeStore";
export { isOrbStageVisible, useOrbStageStore } from "./orb/orbStageStore";
export { useHearsBehind, useIsTalkOpen } from "./panel/talkStore";
export { hydrateMode } from "./session/sessionStore";
export * from "./views";
