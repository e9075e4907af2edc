/**
 * Speech and dictation.
 * - `speech/` turns speech into text and text into speech.
 * - `sessions/` transcribes a dictation while the user is speaking.
 * - `systemWide/` lets the user dictate into other programs.
 * - `history/` keeps the audio of these dictations until they are transcribed.
 * - `conversation/` runs the spoken conversations of `companion/` and `onboarding/` with a model.
 * - `profile/` keeps what is known about the user.
 */

import { join } from "node:path";
import type { DictationNotice } from "../../contract";
import type { Settings } from "../settings/openSettings";
import type { Ending } from "../windows/ending";
import { createTellUser, createWhenWindow } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import { createHistory } from "./history/createHistory";
import { createLiveSessions } from "./sessions/liveSessions";
import type { Speech } from "./speech/createSpeech";
import { createSystemWide } from "./systemWide/createSystemWide";

/** The same failure is shown only once in this time, since every piece of audio can cause it again. */
const SAME_FAILURE_MS = 60_000;

interface DictationServices {
  dataDir: string;
  windowAddress(): string;
  settings: Settings;
  speech: Speech;
  windows: Windows;
  ending: Ending;
}

export function dictationChannels(services: DictationServices) {
  const { dataDir, speech, windows, ending } = services;
  const whenWindow = createWhenWindow(windows);
  const tellUser = createTellUser(windows);
  let lastFailure = { what: "", at: 0 };
  const telling = {
    notify: (notice: DictationNotice) => whenWindow((page) => windows.send(page, "dictation:notice", notice)),
    reportFailure(what: string) {
      if (what === lastFailure.what && Date.now() - lastFailure.at < SAME_FAILURE_MS) return;
      lastFailure = { what, at: Date.now() };
      tellUser(what);
    },
  };
  const sessions = createLiveSessions(speech, windows);
  const systemWide = createSystemWide({
    ...services,
    ...telling,
    profileDir: join(dataDir, "dictation-browser"),
  });
  const history = createHistory({
    ...services,
    ...telling,
    folder: join(dataDir, "dictation"),
    endOfSession: sessions.endOfNewest,
    type: systemWide.type,
  });
  ending.before(systemWide.close);
  ending.before(history.settled);
  return {
    requests: { ...sessions.requests, ...systemWide.requests, ...history.requests },
    messages: { ...systemWide.messages, ...history.messages },
  };
}
