/**
 * Speech and dictation.
 *
 * - `speech/` has the two functions that turn speech into text and text into speech: `transcribe` and `synthesise`.
 * - `sessions/` transcribes a dictation while the user is speaking. It cuts the audio at pauses, so that only the last
 *   piece is left when the user stops.
 * - `systemWide/` lets the user dictate into other programs. While this is switched on, it runs a process that watches
 *   the keyboard and a hidden page that records.
 * - `history/` keeps the audio of each dictation into another program until its text is stored. Then the text is
 *   pasted.
 * - `conversation/` runs the spoken conversations of the companion and of the first run. Each belongs to one page. What
 *   the user says is transcribed and sent to a model with tools, and the answer is spoken.
 * - `profile/` keeps what is known about the user. When the user has it forgotten, code with a copy must drop that too.
 *   The host's code hears of it by `onForget`, and the windows by "profile:forgotten".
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
