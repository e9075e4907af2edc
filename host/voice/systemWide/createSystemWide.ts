/*
 * Connects a keyboard hook, a hidden recording page and the typing of text into other programs.
 * `update` brings these parts into line: it keeps the page while the hook works and speech can be
 * recognised, ends it otherwise, and broadcasts a changed status. The page gets no news of the
 * shortcut until its message "global-dictation:host-ready" has set `page`. From then on `hold`
 * passes that news to it, while `type` handles the text to be typed.
 */
import { type DictationNotice, type HookStatus, hostText, normalizeVoiceConfig } from "../../../contract";
import type { Caller, MessageHandlers, RequestHandlers } from "../../channels";
import type { Settings } from "../../settings/openSettings";
import type { Windows } from "../../windows/windows";
import { TYPING_LIMIT_MS } from "../history/typingOrder";
import type { Speech } from "../speech/createSpeech";
import { keepDictationPage } from "./dictationPage";
import { type KeyboardHook, startKeyboardHook } from "./keyboardHook";
import { typeText } from "./typeText";

interface SystemWideServices {
  profileDir: string;
  windowAddress(): string;
  settings: Settings;
  speech: Speech;
  windows: Windows;
  notify(notice: DictationNotice): void;
  reportFailure(what: string): void;
}

/**
 * Lets the user dictate into any program while they hold a shortcut. A keyboard hook notices the shortcut, and a hidden
 * page of Vantre records what they say.
 */
export function createSystemWide(services: SystemWideServices) {
  const { settings, speech, windows, notify } = services;
  let hook: KeyboardHook | undefined;
  let endPage: (() => Promise<void>) | undefined;
  // Settles when the former page has ended. The next page gets it as `after`, and `disable`
  // returns it.
  let pageEnded = Promise.resolve();
  let hasPageFailed = false;
  /** the hidden page, as soon as it's ready to record */
  let page: Caller | undefined;
  let isHolding = false;
  let recordingPageId: string | undefined;
  // Equals the status without a hook, so nothing is broadcast before the status really changes.
  let toldStatus = "{}";

  function status(): HookStatus {
    if (!hook || hook.status().errorCode) return hook?.status() ?? {};
    return hasPageFailed || !speech.status().canListen ? { errorCode: "SERVICE_NOT_INITIALIZED" } : {};
  }

  function fail(message: string): void {
    windows.broadcast("global-dictation:error", { message });
    services.reportFailure(hostText("dictationFailed", { reason: message }));
  }

  function update(): void {
    const needsPage = hook?.works() && speech.status().canListen;
    if (needsPage)
      endPage ??= keepDictationPage({
        profileDir: services.profileDir,
        address: services.windowAddress,
        after: pageEnded,
        // `endPage` stays set here, so the `update` below starts no new page. A new one needs a
        // change after which no page is needed for a while, such as disabling, which also clears
        // `hasPageFailed`.
        gaveUp: (reason) => {
          hasPageFailed = true;
          fail(reason);
          update();
        },
      });
    else if (endPage) {
      pageEnded = endPage();
      endPage = page = undefined;
      hasPageFailed = false;
    }
    const now = JSON.stringify(status());
    if (now !== toldStatus) windows.broadcast("global-dictation:hook-status-changed", status());
    toldStatus = now;
  }

  // A "start" without a ready page is dropped and leaves `isHolding` false. The "stop" that
  // follows isn't sent either, so a page that gets ready in between isn't told to stop what it
  // never started.
  function hold(news: "start" | "stop" | "discard"): void {
    if (page && (news === "start" || isHolding)) windows.send(page, `global-dictation:${news}`);
    isHolding = news === "start" && page !== undefined;
  }

  // A working hook just gets the new shortcut. One with an error is replaced, so enabling again is
  // a way to retry.
  function enable(shortcut: string): void {
    if (hook && !hook.status().errorCode) return hook.setShortcut(shortcut);
    hook = startKeyboardHook(shortcut, { hold, changed: update });
    update();
  }

  function disable(): Promise<void> {
    hook?.stop();
    // The hook must be cleared before `update`, which then sees that no page is needed and ends
    // it.
    hook = undefined;
    update();
    return pageEnded;
  }

  async function type(text: string, deadline: AbortSignal): Promise<void> {
    // Sent before the typing, so the windows get the text even if it can't be typed.
    windows.broadcast("global-dictation:transcript", { text });
    const problem = await typeText(text, hook, deadline);
    if (!problem) return;
    notify(problem);
    if (problem !== "late")
      windows.broadcast("global-dictation:error", {
        message: "The text wasn't typed.",
        errorCode: "INJECTION_FAILED",
      });
  }

  speech.onChange(update);
  windows.onPageGone(({ pageId }) => {
    if (page?.pageId === pageId) page = undefined;
    if (recordingPageId === pageId) hook?.cancelRecording();
  });
  const stored = normalizeVoiceConfig(
    settings.get("voiceConfig"),
    process.platform === "darwin",
  ).globalDictation;
  if (stored.enabled) enable(stored.shortcut);

  const requests = {
    "global-dictation:get-state": () => ({
      enabled: hook !== undefined,
      isReady: page !== undefined && hook?.isListening() === true,
      isHolding,
    }),
    "global-dictation:hook-status": status,
    "global-dictation:enable": (_caller, shortcut) => enable(shortcut),
    "global-dictation:disable": disable,
    "global-dictation:record-shortcut": (caller) => {
      if (!hook) return { success: false, errorCode: "NOT_ENABLED" };
      if (hook.isRecording()) return { success: false, errorCode: "RECORDER_BUSY" };
      if (!hook.isListening())
        return { success: false, errorCode: hook.status().errorCode ?? "SERVICE_NOT_INITIALIZED" };
      // Lets the listener of `onPageGone` cancel the recording if this page goes away before it's
      // done.
      recordingPageId = caller.pageId;
      return hook.record((tokens) => windows.send(caller, "global-dictation:record-progress", { tokens }));
    },
    "global-dictation:cancel-record-shortcut": () => hook?.cancelRecording(),
    "global-dictation:inject": (_caller, text) => type(text, AbortSignal.timeout(TYPING_LIMIT_MS)),
    "global-dictation:request-permission": () => ({
      granted: status().errorCode !== "ACCESSIBILITY_PERMISSION_REQUIRED",
    }),
  } satisfies Partial<RequestHandlers>;

  const messages = {
    "global-dictation:host-ready": (caller) => {
      // A report that arrives after `update` has ended the page, and before it starts another, is
      // ignored. Otherwise `page` would be set though no page is kept.
      if (endPage && windows.list("dictation").some(({ pageId }) => pageId === caller.pageId)) page = caller;
    },
    "global-dictation:transcript-from-renderer": (_caller, text) =>
      windows.broadcast("global-dictation:transcript", { text }),
    "global-dictation:partial-from-renderer": (_caller, text) =>
      windows.broadcast("global-dictation:partial", { text }),
    "global-dictation:error-from-renderer": (_caller, message) => fail(message),
  } satisfies Partial<MessageHandlers>;

  return { requests, messages, type, close: disable };
}
