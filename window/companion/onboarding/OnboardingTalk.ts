/*
 * Runs one onboarding conversation with the host and keeps its state in a store for the views.
 * start subscribes to the host's events, asks for a conversation and stores its id; before that
 * and after end, whatever goes through send is dropped. isBusy marks the agent's turn, during
 * which typed text waits in a queue, and endTurn sends the next text. Host events, interruptions
 * and the patience timer all work through the same few turn methods.
 */
import { createStore } from "zustand";
import {
  COMPANION_NAME_SLOT,
  companionNameOrDefault,
  firstValidCompanionName,
  type OnboardingQuestion,
  type OnboardingStart,
} from "../../../contract";
import { getHostErrorMessage } from "../../core";
import { createPatience } from "../../voice";
import { VoiceLoop } from "../audio/VoiceLoop";
import type { MicState } from "../orb/orbStageStore";
import { describeFailure } from "../session/describeFailure";

export interface TalkState {
  conversationId?: string;
  startError?: string;
  error?: string;
  micState: MicState;
  inputMode: "speak" | "type";
  outputMode: "hear" | "read";
  hasMicrophoneFailed?: boolean;
  /** the agent's entries have the id of their response, and grow while it streams in */
  log: { id: string; role: "user" | "agent"; text: string }[];
  livePartial: string;
  /** what the user typed during the agent's turn */
  queued: { id: string; text: string }[];
  companionName?: string;
  findings: { id: string; slot: string; value: unknown }[];
  question?: { callId: string; questions: OnboardingQuestion[] };
  /** the workspace is being created, or will open after the agent's last words */
  isSettingUp?: boolean;
}

type InTalk = { conversationId: string };

/** The live connection to the host's onboarding: audio, transcripts, typed replies and interruptions. */
export class OnboardingTalk {
  readonly store = createStore<TalkState>(() => ({
    micState: "idle",
    inputMode: "type",
    outputMode: "read",
    log: [],
    livePartial: "",
    queued: [],
    findings: [],
  }));
  private readonly api = window.profileAPI;
  /**
   * Fields are initialized in order, so the store must stay above these two.
   */
  private readonly set = this.store.setState;
  private readonly get = this.store.getState;
  private readonly subscriptions: (() => void)[] = [];
  /**
   * Zero while the agent isn't speaking, otherwise the time of its first audio chunk.
   */
  private speakStartedAt = 0;
  /**
   * Starts as true, so that text typed before the agent's first turn is over gets queued.
   */
  private isBusy = true;
  private isEnded = false;
  /**
   * Gives the user the turn after a long silence. Their typed text is sent, and the host cancels the call that hangs.
   */
  private readonly patience = createPatience(() => this.takeTurn());

  readonly voice = new VoiceLoop({
    getAgentSpeakStartedAt: () => this.speakStartedAt,
    getLivePartial: () => this.get().livePartial,
    forwardChunk: (audio) => this.send(this.api.realtimeOnboardingAppendAudio, { audio }),
    forceCommit: () => this.send(this.api.realtimeOnboardingForceCommit, {}),
    speculate: () => this.send(this.api.realtimeOnboardingSpeculate, {}),
    cancelSpeculation: () => this.send(this.api.realtimeOnboardingCancelSpeculation, {}),
    cancelResponse: () => this.cancelResponse(),
    onTurnModeChange: (owner) => this.set({ micState: owner === "agent" ? "thinking" : this.restingState() }),
  });

  /**
   * Failures are swallowed, so callers don't learn of them. Fields is inferred from the second
   * argument alone, and NoInfer makes the compiler check it against what the member accepts.
   */
  send<Fields>(member: (input: InTalk & NoInfer<Fields>) => Promise<unknown>, fields: Fields): void {
    const { conversationId } = this.get();
    if (conversationId && !this.isEnded) member({ conversationId, ...fields }).catch(() => {});
  }

  /** Handles an event of this conversation until the conversation ends. */
  on<Payload extends InTalk>(
    subscribe: (listener: (payload: Payload) => void) => () => void,
    handle: (payload: Payload) => unknown,
  ): void {
    this.subscriptions.push(
      subscribe((payload) => {
        // Until start has stored the id, this drops the conversation's events.
        if (payload.conversationId !== this.get().conversationId) return;
        // In the user's turn the timer is off, and an event must not start it.
        if (this.isBusy) this.patience.renew();
        handle(payload);
      }),
    );
  }

  note = (note: string): void => this.send(this.api.realtimeOnboardingInjectStatus, { note, speak: true });

  /** Returns undefined when the conversation couldn't start. */
  async start(options: OnboardingStart, canSpeak: boolean): Promise<{ resumed?: boolean } | undefined> {
    // Subscribed first, so that the listeners are ready as soon as the id is stored.
    this.subscribe();
    const answer = await this.api
      .realtimeOnboardingStart(options)
      .catch((error) => ({ ok: false, error: getHostErrorMessage(error) }));
    if (!("conversationId" in answer))
      return void this.set({ startError: getHostErrorMessage(answer.error) });
    this.set({
      conversationId: answer.conversationId,
      micState: "thinking",
      outputMode: canSpeak ? "hear" : "read",
    });
    // end may have been called during the wait; going on would restart the timer and could open
    // the microphone.
    if (this.isEnded) return undefined;
    this.patience.renew();
    this.send(this.api.realtimeOnboardingSetOutputMode, { mode: this.get().outputMode });
    if (options.mode === "voice") this.listen();
    this.api.getFactsByKey(COMPANION_NAME_SLOT).then(
      (facts) => {
        const known = firstValidCompanionName(facts.map(({ value }) => value)) ?? undefined;
        // A name recorded during the lookup wins over the one looked up.
        this.set(({ companionName }) => ({ companionName: companionName ?? known }));
      },
      () => {},
    );
    return answer;
  }

  submit(text: string): void {
    this.set(({ queued }) => ({ queued: [...queued, { id: crypto.randomUUID(), text }] }));
    // The text is queued even when the turn is free, because endTurn takes it from the queue.
    if (!this.isBusy) this.endTurn();
  }

  answerQuestion(answers: { question: string; answer: string }[]): void {
    const callId = this.get().question?.callId;
    // Removed before sending, so a second call finds no callId and sends no second answer.
    this.set({ question: undefined });
    if (callId) this.send(this.api.realtimeOnboardingToolResult, { callId, output: { answers } });
  }

  interrupt(): void {
    if (!this.get().conversationId) return;
    // While the agent waits for the answer to a question, there is no response to cancel.
    if (this.isBusy) this.cancelResponse();
    this.takeTurn();
  }

  switchInput(inputMode: TalkState["inputMode"]): void {
    if (inputMode === this.get().inputMode) return;
    // Set before the interruption, because restingState reads it to choose between listening and
    // idle.
    this.set({ inputMode });
    this.interrupt();
    if (inputMode === "type") return this.voice.stopListening();
    this.send(this.api.realtimeOnboardingWakeUp, {});
    this.listen();
  }

  switchOutput(mode: TalkState["outputMode"]): void {
    if (mode === this.get().outputMode) return;
    this.set({ outputMode: mode });
    // The host is told of the mode before interrupt may send a queued text.
    this.send(this.api.realtimeOnboardingSetOutputMode, { mode });
    this.interrupt();
  }

  end(): void {
    // Goes out before isEnded is set, which would block it.
    this.send(this.api.realtimeOnboardingEnd, {});
    this.isEnded = true;
    this.patience.end();
    this.voice.dispose();
    for (const unsubscribe of this.subscriptions) unsubscribe();
  }

  private restingState = (): MicState => (this.get().inputMode === "speak" ? "listening" : "idle");

  private listen(): void {
    this.set({ inputMode: "speak" });
    void this.voice.listen(() =>
      this.set({ inputMode: "type", hasMicrophoneFailed: true, micState: "idle" }),
    );
  }

  private cancelResponse(): void {
    this.voice.silence();
    this.speakStartedAt = 0;
    this.send(this.api.realtimeOnboardingCancelResponse, {});
  }

  private takeTurn(): void {
    this.voice.giveTurnToUser();
    this.set({ micState: this.restingState(), livePartial: "" });
    // Comes last, because a queued text hands the turn straight back to the agent, and
    // giveTurnToUser must not follow that.
    this.endTurn();
  }

  private beginTurn(): void {
    this.isBusy = true;
    this.patience.renew();
    this.voice.giveTurnToAgent();
  }

  private endTurn(): void {
    // Sends one text per turn: with a and b queued, a goes out and b waits for the next call. With
    // an empty queue the turn stays with the user.
    const [next, ...queued] = this.get().queued;
    this.isBusy = false;
    this.patience.end();
    if (!next) return;
    this.set({ queued });
    this.beginTurn();
    this.send(this.api.realtimeOnboardingSubmitText, { text: next.text });
  }

  private subscribe(): void {
    const { api, set, voice } = this;
    this.subscriptions.push(
      api.onForgotten(() => set({ log: [], findings: [], companionName: undefined, question: undefined })),
    );
    this.on(api.onRealtimeOnboardingAudio, ({ audio, responseId }) => {
      // A chunk that the player refuses must not give the turn to the agent.
      if (!voice.player.enqueue(audio, responseId)) return;
      this.beginTurn();
      if (!this.speakStartedAt) set({ micState: "speaking" });
      this.speakStartedAt ||= Date.now();
    });
    // The turn ends in the callback of handOver, not on the event itself. With the start time back
    // at zero, the next reply's first chunk counts as new speech.
    this.on(api.onRealtimeOnboardingAudioDone, () =>
      voice.handOver(() => {
        this.speakStartedAt = 0;
        set({ micState: "idle", livePartial: "" });
        this.endTurn();
      }),
    );
    this.on(api.onRealtimeOnboardingAgentTranscriptDelta, ({ delta, responseId: id }) => {
      // Text alone marks the agent's turn too, so that typed replies wait even if no audio comes.
      this.isBusy = true;
      this.patience.renew();
      // The first delta with an id adds an entry and later ones extend it: Hel and lo with the
      // same id become Hello.
      set(({ log }) => ({
        log: log.some((entry) => entry.id === id)
          ? log.map((entry) => (entry.id === id ? { ...entry, text: entry.text + delta } : entry))
          : [...log, { id, role: "agent", text: delta }],
      }));
    });
    this.on(api.onRealtimeOnboardingUserTranscript, ({ text }) => {
      this.beginTurn();
      const entry = { id: crypto.randomUUID(), role: "user", text } as const;
      // The user's words also close an open question, which is removed without a tool result.
      set(({ log }) => ({
        log: [...log, entry],
        micState: "thinking",
        livePartial: "",
        error: undefined,
        question: undefined,
      }));
    });
    this.on(api.onRealtimeOnboardingUserTranscriptDelta, ({ partial }) => set({ livePartial: partial }));
    this.on(api.onRealtimeOnboardingQuestionRequest, ({ callId, args }) =>
      set({ question: { callId, ...args } }),
    );
    this.on(api.onRealtimeOnboardingError, ({ message, code }) =>
      set({ error: describeFailure(code, message) }),
    );
    this.on(api.onRealtimeOnboardingFactRecorded, ({ fact }) => {
      if (fact.slot === COMPANION_NAME_SLOT) set({ companionName: companionNameOrDefault(fact.value) });
      // A fifth fact pushes out the oldest. Facts for the same slot aren't merged, so a corrected
      // value gets a card of its own.
      set(({ findings }) => ({ findings: [...findings, { id: crypto.randomUUID(), ...fact }].slice(-4) }));
    });
  }
}
