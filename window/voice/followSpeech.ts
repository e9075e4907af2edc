/*
 * Connects the window to the host's speech events when `followSpeech` is called. The speech status
 * is copied into `useSpeechStatus`, and problems of system-wide dictation are shown as notices.
 * The module remembers how to remove the last notice of each kind, so that a repeated one replaces
 * it.
 */
import type { DictationNotice } from "../../contract";
import { showNotice } from "../bridge";
import { i18n } from "../i18n";
import { speechDebug } from "./playback/speakText";
import { useSpeechStatus } from "./speechStatus";

/**
 * Each kind has a title and a body, which `tell` joins to one text with ". ".
 */
const TEXTS = {
  recovered: ["common:dictationNotifications.recoveredTitle", "common:dictationNotifications.recoveredBody"],
  late: ["common:dictationNotifications.failedTitle", "common:dictationNotifications.lateBody"],
  failed: ["common:dictationNotifications.failedTitle", "common:dictationNotifications.failedBody"],
  noPasteKeys: ["common:dictationNotifications.failedTitle", "common:dictationNotifications.noPasteKeysBody"],
  noClipboard: ["common:dictationNotifications.failedTitle", "common:dictationNotifications.noClipboardBody"],
  notPasted: [
    "common:dictationNotifications.failedTitle",
    "settings:general.globalDictation.errors.INJECTION_FAILED",
  ],
} as const;

const shown = new Map<DictationNotice, () => void>();

/** The notice stays until it's closed, because the user was dictating in another program. */
function tell(notice: DictationNotice): void {
  const text = TEXTS[notice].map((key) => i18n.t(key)).join(". ");
  shown.get(notice)?.();
  // `remove` can be used in its own definition because `run` needs it only when the button is
  // clicked.
  const remove = showNotice({ text, actions: [{ label: i18n.t("common:buttons.ok"), run: () => remove() }] });
  shown.set(notice, remove);
}

export function followSpeech(): void {
  const { speech, dictationHistory } = window.hostAPI;
  speech.onStatusChanged((status) => useSpeechStatus.setState(status));
  // The status is also requested once, since the subscription reports only changes. If that fails,
  // the store keeps what it has.
  speech.getStatus().then(useSpeechStatus.setState, () => {});
  dictationHistory.onNotice(tell);
  Object.assign(window, { __ttsDebug: speechDebug });
}
