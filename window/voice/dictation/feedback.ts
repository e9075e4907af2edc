/*
 * Shows short messages about dictation in the shared store, and chooses the translated text for a
 * failure. A new message replaces the old one, and a timer removes it after `FEEDBACK_MS`. The
 * module keeps that one timer, so every change of the message has to go through these functions.
 */
import { VoiceErrorCode } from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { i18n } from "../../i18n";
import { NO_FEEDBACK, useDictationStore } from "./dictationStore";

const FEEDBACK_MS = 3000;
let timer: ReturnType<typeof setTimeout> | undefined;

export function showFeedback(voiceFeedback: string, feedbackChatSessionId: string | null): void {
  // Also stops the previous timer. Otherwise, a message shown 2 s after another would disappear
  // after 1 s.
  clearFeedback();
  useDictationStore.setState({ voiceFeedback, feedbackChatSessionId });
  timer = setTimeout(clearFeedback, FEEDBACK_MS);
}

export function clearFeedback(): void {
  clearTimeout(timer);
  useDictationStore.setState(NO_FEEDBACK);
}

export function sessionFeedback(code: VoiceErrorCode | undefined): string {
  switch (code) {
    case VoiceErrorCode.INVALID_KEY:
      return i18n.t("chat:input.voice.feedback.invalidKey");
    case VoiceErrorCode.GATEWAY_REJECTED:
      return i18n.t("chat:input.voice.feedback.serviceUnavailable");
    case VoiceErrorCode.SESSION_NOT_FOUND:
    case VoiceErrorCode.SESSION_NOT_CONNECTED:
      return i18n.t("chat:input.voice.feedback.sessionLost");
    default:
      return i18n.t("chat:input.voice.feedback.unavailable");
  }
}

export function microphoneFeedback(error: unknown): string {
  // Anything can be thrown, even null, so the name is read with care. Unknown names get the
  // general text with the error's message.
  const name = (error as Error)?.name;
  if (name === "NotAllowedError") return i18n.t("chat:input.voice.feedback.permissionDenied");
  if (name === "NotFoundError") return i18n.t("common:companion.onboarding.noMicrophone");
  return i18n.t("chat:input.voice.feedback.audioFailed", { error: getHostErrorMessage(error) });
}
