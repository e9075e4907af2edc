import type { Events, SessionFailure } from "../../../contract";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { type Microphone, openMicrophone } from "../capture/openMicrophone";
import { useSpeechStatus } from "../speechStatus";
import { createDictatedText } from "./composerWriter";
import { DictationSegment } from "./DictationSegment";
import { GLOBAL_DICTATION_OWNER_ID, IDLE, useDictationStore } from "./dictationStore";
import { clearFeedback, microphoneFeedback, sessionFeedback, showFeedback } from "./feedback";
import { LiveSession } from "./LiveSession";

/** A hold of the key lasts at least this long, since a microphone needs some time until it records. */
const MINIMUM_HOLD_MS = 1000;
const WARM_MS = 45_000;
const FINAL_WAIT_MS = { chat: 500, global: 3000 };

export interface DictationClaimArgs {
  /** a chat, or `GLOBAL_DICTATION_OWNER_ID` */
  chatSessionId: string;
}

/** The time from pressing the key to releasing it. */
interface Hold {
  owner: string;
  segment?: DictationSegment;
  wasWarm: boolean;
  liveSince: number;
  releaseTimer?: ReturnType<typeof setTimeout>;
}

type Payload<Channel extends keyof Events> = Parameters<Events[Channel]>[0];

const { setState } = useDictationStore;

/**
 * Controls the microphone for dictation. The text goes into a chat's composer, or to the host, which types it into
 * another program.
 */
export class DictationOrchestrator {
  private hold: Hold | undefined;
  /** the current owner's session: listening, or waiting for its last text */
  private current: LiveSession | undefined;
  /** all sessions, including those of earlier owners whose last text hasn't arrived yet */
  private readonly sessions = new Map<string, LiveSession>();
  private microphone: Microphone | undefined;
  private warmTimer: ReturnType<typeof setTimeout> | undefined;
  private removeListeners: (() => void) | undefined;

  getOwner = (): string | null => useDictationStore.getState().ownerChatSessionId;
  isListening = (): boolean => this.hold !== undefined;
  getFrequencyData = (): Uint8Array | null => this.microphone?.frequencies() ?? null;

  installIpcListeners(): void {
    if (this.removeListeners) return;
    const host = window.hostAPI;
    const interim = (_: unknown, payload: Payload<"realtime-transcription-delta">) =>
      this.takeInterim(payload);
    const final = (_: unknown, payload: Payload<"realtime-transcription">) => this.takeFinal(payload);
    const failure = (_: unknown, payload: Payload<"realtime-error">) => {
      const session = this.sessions.get(payload.sessionId);
      if (session) this.sessionFailed(session, payload);
    };
    host.onRealtimeTranscriptionDelta(interim);
    host.onRealtimeTranscription(final);
    host.onRealtimeError(failure);
    this.removeListeners = () => {
      host.offRealtimeTranscriptionDelta(interim);
      host.offRealtimeTranscription(final);
      host.offRealtimeError(failure);
    };
  }

  toggle(args: DictationClaimArgs): void {
    if (args.chatSessionId !== this.getOwner()) void this.claim(args);
    else if (!this.stopWaiting(args.chatSessionId)) this.release();
  }

  /**
   * Stops waiting for the last dictated words, so that the composer can be used. Returns false if it wasn't waiting.
   */
  stopWaiting(chatSessionId: string): boolean {
    if (this.hold || chatSessionId !== this.getOwner()) return false;
    this.discardWordsFor(chatSessionId);
    return true;
  }

  /** Stops listening, and waits for the chat's last words. Returns false if they were lost or discarded. */
  async finish(chatSessionId: string): Promise<boolean> {
    this.release();
    for (;;) {
      const sessions = this.sessionsOf(chatSessionId);
      if (sessions.length === 0) return true;
      const losses = await Promise.all(sessions.map(({ isLost }) => isLost));
      if (losses.includes(true)) return false;
    }
  }

  private sessionsOf = (chatId: string): LiveSession[] =>
    [...this.sessions.values()].filter(({ route }) => route.text?.chatId === chatId);

  /** Drops all text that hasn't been written into the chat's composer yet. */
  discardWordsFor(chatSessionId: string): void {
    for (const session of this.sessions.values())
      if (session.route.text?.chatId === chatSessionId) this.endSession(session, true);
    if (chatSessionId === this.getOwner()) this.releaseAndDiscardPending();
  }

  /** Starts a hold. An earlier one ends first, but its text is still delivered. */
  async claim({ chatSessionId: owner }: DictationClaimArgs): Promise<void> {
    // The host requests system-wide dictation only if speech recognition is available.
    const isGlobal = owner === GLOBAL_DICTATION_OWNER_ID;
    if (!isGlobal && !useSpeechStatus.getState().canListen) return;
    const isLost = this.microphone?.isLive() === false;
    // A short press keeps the hold until `MINIMUM_HOLD_MS` have passed. If the key is pressed again before that, the
    // hold continues.
    if (!isGlobal && !isLost && owner === this.hold?.owner) return clearTimeout(this.hold.releaseTimer);
    const wasWarm = this.hold?.wasWarm;
    this.endHold();
    clearTimeout(this.warmTimer);
    if (isLost) this.closeMicrophone();
    const hold: Hold = {
      owner,
      segment: isGlobal ? new DictationSegment() : undefined,
      wasWarm: wasWarm ?? this.microphone !== undefined,
      liveSince: Date.now(),
    };
    this.hold = hold;
    this.current = undefined;
    clearFeedback();
    setState({
      ...IDLE,
      ownerChatSessionId: owner,
      isListening: true,
      isTranscribing: true,
      isProcessing: true,
    });
    try {
      const microphone =
        this.microphone ??
        (await openMicrophone({
          onChunk: (chunk) => this.takeChunk(chunk),
          onLost: () => this.loseMicrophone(),
        }));
      // The hold may have ended, because the user releases the key to answer the browser's permission prompt.
      if (this.hold !== hold) return microphone.close();
      this.microphone = microphone;
      this.openSession(hold);
    } catch (error) {
      if (this.hold === hold) this.fail(microphoneFeedback(error));
    }
  }

  release(): void {
    const { hold, current } = this;
    if (!hold) return;
    const finish = () => {
      this.endHold();
      if (hold.segment) this.warmTimer = setTimeout(() => this.closeMicrophone(), WARM_MS);
      else this.closeMicrophone();
      setState(this.current ? { isListening: false, isProcessing: false } : IDLE);
    };
    const hasHeardNothing = this.hasHeardNothing();
    if (hasHeardNothing) this.endSession(current);
    const remaining = hold.wasWarm || hasHeardNothing ? 0 : hold.liveSince + MINIMUM_HOLD_MS - Date.now();
    clearTimeout(hold.releaseTimer);
    if (remaining > 0) hold.releaseTimer = setTimeout(finish, remaining);
    else finish();
  }

  private hasHeardNothing = (): boolean => !this.current?.isOpen && !this.current?.audio.bufferSize;

  /** Ends the hold when the microphone is lost. Text spoken until then is still delivered. */
  private loseMicrophone(): void {
    if (this.hold && this.hasHeardNothing()) this.fail(i18n.t("common:companion.onboarding.noMicrophone"));
    else this.release();
  }

  /** Ends the current hold and drops its text. Text for earlier owners is still delivered. */
  releaseAndDiscardPending(): void {
    (this.hold ?? this.current?.route)?.segment?.discard();
    this.reset();
    clearFeedback();
  }

  cancel(): void {
    this.releaseAndDiscardPending();
    for (const session of this.sessions.values()) this.endSession(session, true);
    this.removeListeners?.();
    this.removeListeners = undefined;
  }

  private openSession({ owner, segment }: Hold): void {
    const text = this.sessionsOf(owner).at(0)?.route.text ?? createDictatedText(owner);
    this.current = new LiveSession(segment ? { segment } : { text, write: text.addWriter() }, {
      live: (session) => session === this.current && setState({ isProcessing: false }),
      failed: (session, failure) => this.sessionFailed(session, failure),
      noTranscript: (session) => this.conclude(session, false, session.isPending),
    });
    this.sessions.set(this.current.id, this.current);
  }

  private takeChunk(chunk: string): void {
    if (!this.hold) return;
    this.hold.segment?.addChunk(chunk);
    this.current?.audio.addChunk(chunk);
  }

  private endHold(): void {
    const { hold } = this;
    if (!hold) return;
    this.hold = undefined;
    clearTimeout(hold.releaseTimer);
    hold.segment?.end();
    this.current?.commit(hold.segment ? FINAL_WAIT_MS.global : FINAL_WAIT_MS.chat);
  }

  private takeInterim({ type, sessionId, delta }: Payload<"realtime-transcription-delta">): void {
    const session = this.sessions.get(sessionId);
    session?.keepWaiting();
    if (type !== "input" || !session || session !== this.current) return;
    setState({ partialTranscript: delta });
    if (session.route.segment) window.hostAPI.globalDictation.sendPartial(delta);
    else session.route.write(delta);
  }

  private takeFinal({ type, sessionId, transcript }: Payload<"realtime-transcription">): void {
    const session = this.sessions.get(sessionId);
    if (type !== "input" || !session) return;
    const { route } = session;
    if (route.segment) route.segment.keepFinal(transcript);
    else route.write(transcript);
    if (!this.hold || session !== this.current) {
      this.conclude(session, transcript.trim() !== "");
      return route.segment?.sendFinals();
    }
    // The user may still be speaking. Dictation into another program (`route.segment`) continues in the same session.
    // A chat gets a new session, whose text is added after this text.
    setState({ partialTranscript: "" });
    if (route.segment) return;
    this.endSession(session);
    this.openSession(this.hold);
  }

  private conclude(session: LiveSession, hasText: boolean, isLost?: boolean): void {
    const isAwaited = session === this.current;
    this.endSession(session, isLost);
    if (!isAwaited) return;
    // No failure is shown for dictation into another program (`route.segment`): the host has recorded it too, and may
    // still transcribe it.
    if (!hasText && !session.route.segment)
      showFeedback(i18n.t("chat:input.voice.feedback.notCaught"), this.getOwner());
    setState(IDLE);
  }

  private sessionFailed(session: LiveSession, { error, errorCode }: SessionFailure): void {
    if (session !== this.current) return this.endSession(session, true);
    if (!this.hold?.segment) return this.fail(sessionFeedback(errorCode), error);
    logger.warn(LogCategory.VOICE, "Live STT failed mid-hold ({}) — recording continues", error);
    this.endSession(session);
  }

  private fail(feedback: string, detail = feedback): void {
    const owner = this.getOwner();
    this.hold?.segment?.breakOff();
    if (owner === GLOBAL_DICTATION_OWNER_ID) window.hostAPI.globalDictation.sendError(detail || feedback);
    this.reset();
    showFeedback(feedback, owner);
    logger.error(LogCategory.VOICE, "{}", detail);
  }

  private reset(): void {
    clearTimeout(this.hold?.releaseTimer);
    this.hold = undefined;
    this.endSession(this.current, true);
    this.closeMicrophone();
    setState(IDLE);
  }

  private endSession(session: LiveSession | undefined, isLost?: boolean): void {
    if (!session) return;
    session.end(isLost);
    this.sessions.delete(session.id);
    if (session === this.current) this.current = undefined;
  }

  private closeMicrophone(): void {
    clearTimeout(this.warmTimer);
    this.microphone?.close();
    this.microphone = undefined;
  }
}

export const dictationController = new DictationOrchestrator();
