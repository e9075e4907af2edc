/**
 * `speech/` has the two functions that all speech goes through, `transcribe` and `synthesise`; a window learns
 * only whether they can be had. A dictation streams to a session (`sessions/`), which cuts it at pauses and
 * transcribes each piece at once, so that only the last piece is left to do when the user stops.
 *
 * For dictation into other programs, `systemWide/` runs a keyboard hook in a process of its own and an unseen
 * page that records, both only while that is switched on. `history/` keeps the audio of each such dictation until
 * its text is stored, and only then has the text pasted.
 *
 * `conversation/` is one engine for the companion and the first run: speech to text, `callModel` with tools,
 * then speech, sent no faster than it plays. A conversation belongs to one page. What is known about the user
 * lies in `profile/`; whoever keeps a copy drops it on `onForget` or "profile:forgotten".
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

/** The same failure is shown only once in this time, since it can come with every piece of audio. */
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
