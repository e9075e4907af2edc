/*
 * Runs dictations for the windows. A started session passes decoded audio chunks to a
 * transcription, which reports the text so far while the user speaks; a commit ends the recording
 * and lets the whole text go out. Each session has one abort signal, which stops the transcription
 * and also keeps its late results from the window. A session ends on request, after the idle
 * limit, when its page is gone or when a new one takes its id.
 */
import { once } from "node:events";
import { type SessionFailure, VoiceErrorCode } from "../../../contract";
import type { Caller, RequestHandlers } from "../../channels";
import type { Windows } from "../../windows/windows";
import { SpeechError } from "../speech/audioServer";
import { noSpeechService, type Speech } from "../speech/createSpeech";
import { decodeChunk } from "../speech/pcm";
import { startTranscription } from "./transcription";

/** The host ends a dictation that wasn't used for this long, since Vantre's window may forget to do so. */
const IDLE_LIMIT_MS = 60_000;

/** One dictation: the user speaks, and the window gets the text. */
interface Session {
  transcription: ReturnType<typeof startTranscription>;
  stop: AbortController;
  idle: NodeJS.Timeout;
  isCommitted: boolean;
}

const failureOf = (error: Error): SessionFailure => ({
  error: error.message,
  errorCode: error instanceof SpeechError ? error.code : VoiceErrorCode.INTERNAL_ERROR,
});

/**
 * Holds the sessions that are running. They are grouped by page (one loaded window), since two pages can choose the
 * same session id.
 */
export function createLiveSessions(speech: Speech, windows: Pick<Windows, "send" | "onPageGone">) {
  const byPage = new Map<string, Map<string, Session>>();
  const idsOf = ({ pageId }: Caller) => [...(byPage.get(pageId)?.keys() ?? [])];
  const find = ({ pageId }: Caller, sessionId: string) => {
    const session = byPage.get(pageId)?.get(sessionId);
    // Each lookup restarts the idle time, so asking for the state also keeps a session alive.
    session?.idle.refresh();
    return session;
  };

  function end(page: Caller, sessionId: string): void {
    const session = find(page, sessionId);
    session?.stop.abort();
    // This must come after `find`, which has just started the timer again. An unknown id changes
    // nothing here.
    clearTimeout(session?.idle);
    byPage.get(page.pageId)?.delete(sessionId);
  }

  function open(page: Caller, sessionId: string): void {
    // A running session with the same id is replaced. "realtime-clear-audio" relies on this to
    // throw away the audio so far.
    end(page, sessionId);
    const stop = new AbortController();
    const { signal } = stop;
    const idle = setTimeout(end, IDLE_LIMIT_MS, page, sessionId).unref();
    const input = { type: "input", sessionId } as const;
    // A piece that fails is tried once more after 200 ms, but not after a timeout or a refused
    // key.
    const transcription = startTranscription({
      speech,
      signal,
      retryWaitsMs: [200],
      isLive: true,
      // `delta` is the whole text so far, not just the new words.
      onText: (delta) => {
        // Without this check, late text would restart the timer of a session that has ended.
        if (signal.aborted) return;
        idle.refresh();
        windows.send(page, "realtime-transcription-delta", { ...input, delta });
      },
    });
    // The whole text is only sent after "realtime-commit-audio", but a failure is reported at once.
    transcription.result.then(
      (transcript) =>
        signal.aborted || windows.send(page, "realtime-transcription", { ...input, transcript }),
      (error) => signal.aborted || windows.send(page, "realtime-error", { sessionId, ...failureOf(error) }),
    );
    const sessions = byPage.get(page.pageId) ?? new Map<string, Session>();
    byPage.set(page.pageId, sessions.set(sessionId, { transcription, stop, idle, isCommitted: false }));
  }

  windows.onPageGone((page) => {
    for (const sessionId of idsOf(page)) end(page, sessionId);
    byPage.delete(page.pageId);
  });

  const requests = {
    "realtime-start-session": (page, sessionId) => {
      if (!speech.status().canListen) return { success: false, ...failureOf(noSpeechService()) };
      open(page, sessionId);
      return { success: true };
    },
    "realtime-stream-audio": (page, sessionId, chunk) => {
      const session = find(page, sessionId);
      if (session && !session.isCommitted) session.transcription.add(decodeChunk(chunk));
    },
    "realtime-commit-audio": (page, sessionId) => {
      const session = find(page, sessionId);
      if (!session) {
        windows.send(page, "realtime-error", { sessionId, errorCode: VoiceErrorCode.SESSION_NOT_FOUND });
        return { pending: false };
      }
      session.isCommitted = true;
      // `pending` is false if no speech was found. The window still gets a transcript then, an
      // empty one, unless the session ends first.
      return { pending: session.transcription.end() };
    },
    "realtime-clear-audio": (page, sessionId) => find(page, sessionId) && open(page, sessionId),
    "realtime-end-session": end,
    "realtime-get-session-state": (page, sessionId) => {
      const session = find(page, sessionId);
      return session ? (session.isCommitted ? "committed" : "listening") : null;
    },
    "realtime-get-active-sessions": idsOf,
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    // Resolves when the page's newest session is stopped, which also happens when its audio is
    // cleared. A cleared session becomes the newest, since it's inserted into the map again.
    // Returns `undefined` if the page has no session.
    endOfNewest(page: Caller): Promise<unknown> | undefined {
      const session = find(page, idsOf(page).at(-1) ?? "");
      return session && once(session.stop.signal, "abort");
    },
  };
}
