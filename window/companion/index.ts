/**
 * The companion: an assistant to talk or type to beside the chat. The host runs the conversation
 * (`host/voice/conversation/`). This folder plays its voice, listens, and carries out its actions in the window. While
 * the companion is switched off, only its small stores are loaded.
 *
 * - `session/` holds the transcript and the window's side of a conversation. The host stores the histories.
 * - `audio/` plays the voice, and detects from the microphone whose turn it is. The onboarding uses it too.
 * - `actions/` are what the companion can do in the window: harmless actions at once, others after a question.
 * - `guide/` highlights elements that have `data-companion-target`, and chooses the steps of the tour.
 * - `facts/` reads what the onboarding learnt about the user, and writes a greeting from it.
 * - `onboarding/` is the first conversation, which ends in a new workspace; `orb/` draws the companion there.
 * - `panel/` shows the conversation, which belongs to the window: only the user or a long silence ends it.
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
