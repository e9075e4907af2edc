/*
 * Runs the window's side of one voice conversation: host events become transcript turns, audio and
 * panel state, and the user's text, audio and commands go back to the host. The conversation id
 * ties this together. Until the host has returned it, and again after the end, nothing is sent and
 * incoming events are ignored. Deltas fill one assistant turn at a time, which is closed when the
 * user gets the turn back. Starting subscribes first and then asks the host; ending tells the host
 * first and then clears the local state.
 */
import type { CompanionHistory, CompanionProjectContext, VoiceEvents } from "../../../contract";
import { getErrorMessage, getHostErrorMessage, invokeIpc } from "../../core";
import { i18n } from "../../i18n";
import { whenRested } from "../../keyboard";
import { createPatience } from "../../voice";
import { activeChatId } from "../actions/actionRuns";
import { finishActions } from "../actions/afterAnswer";
import { describeWindow } from "../actions/describeWindow";
import { buildCompanionToolList, invokeCompanionAction } from "../actions/invokeCompanionAction";
import type { CompanionAudioPlayer } from "../audio/CompanionAudioPlayer";
import { composeWorkspaceGreeting } from "../facts/composeWorkspaceGreeting";
import { readOnboardingFacts } from "../facts/onboardingFacts";
import { loadProjectOnboardingFacts } from "../facts/storedCopies";
import { useCompanionGuideStore } from "../guide/guideStore";
import { buildCompanionTourOffer } from "../guide/tour";
import { UI_ELEMENT_CATALOGUE } from "../guide/uiTargets";
import { activeModels } from "./activeModels";
import { getCompanionSessionController } from "./CompanionSessionController";
import { describeFailure } from "./describeFailure";
import { useCompanionSessionStore } from "./sessionStore";

/**
 * Counts UTF-8 bytes, not characters: 20,000 characters of two bytes each make 40,000 bytes and
 * are refused.
 */
const MOST_BYTES = 32_768;

interface RuntimeOptions {
  projectContext: CompanionProjectContext;
  player: CompanionAudioPlayer;
  /** true once the conversation has been closed; it continues until its recap is written, but mustn't act any more */
  isClosed(): boolean;
  /**
   * Runs for each phase event other than "ready", so possibly several times during one answer.
   */
  onAnswering(): void;
  /**
   * Runs whenever the user gets the turn, even if no answer text had arrived.
   */
  onHandOver(): void;
  onCloseRequested(): void;
  onEnd(): void;
}

/**
 * Each name completes a channel: "wake-up" is sent as "companion:wake-up".
 */
type Command =
  "force-commit" | "realtime-cancel-response" | "wake-up" | "speculate" | "cancel-speculation" | "end";
/**
 * The events that on() accepts. It reads a conversationId from each payload, so an event without
 * one can't be added here.
 */
type Heard = Exclude<Extract<keyof VoiceEvents, `companion:${string}`>, "companion:proactive-nudge">;

const { getState, setState } = useCompanionSessionStore;
const ignore = () => {};

export type RealtimeRuntime = ReturnType<typeof createCompanionRealtimeRuntime>;

/** The window's side of one conversation. It can be started only once. */
export function createCompanionRealtimeRuntime({ projectContext, player, ...view }: RuntimeOptions) {
  const { projectRoot } = projectContext;
  const controller = getCompanionSessionController();
  let conversationId: string | undefined;
  // The transcript turn that deltas are being added to; undefined between answers.
  let answerId: string | undefined;
  let subscriptions: (() => void)[] = [];

  /** Gives the user the turn, even if the answer is incomplete. */
  function handOver(): void {
    patience.end();
    if (answerId) controller.completeTurn(answerId);
    answerId = undefined;
    setState({ speakStartedAt: 0, isAwaitingReply: false, isThinking: false });
    finishActions();
    view.onHandOver();
  }
  // handOver uses this constant although it is declared above it. That works as long as handOver
  // isn't called before this assignment.
  const patience = createPatience(handOver);

  const on = <C extends Heard>(channel: C, handle: (payload: Parameters<VoiceEvents[C]>[0]) => unknown) =>
    window.hostAPI.ipc.on(channel as Heard, (_event, payload) => {
      // While conversationId is undefined no event matches, so listeners can be registered before
      // the conversation exists.
      if (payload.conversationId !== conversationId) return;
      // Renewed before the handler runs, since the handler may be handOver, which ends the
      // patience. The other way round, it would be renewed after the turn had passed to the user.
      patience.renew();
      handle(payload);
    });

  const subscribe = () => [
    on("companion:audio", ({ audio, responseId }) => {
      // Only the first accepted chunk sets the time; later ones find it already set.
      if (player.enqueue(audio, responseId) && !getState().speakStartedAt)
        setState({ speakStartedAt: Date.now() });
    }),
    on("companion:audio-done", handOver),
    on("companion:user-transcript-delta", ({ text }) => setState({ livePartial: text })),
    on("companion:user-transcript", ({ text }) => {
      controller.resume();
      // sendText sets isAwaitingReply, which is how typed text coming back from the host is told
      // from speech.
      controller.addTurn("user", text, getState().isAwaitingReply ? "text" : "speech");
      setState({ livePartial: null, panelError: null });
    }),
    on("companion:user-transcript-dropped", () => {
      setState({ livePartial: null });
      // Not repeated: background speech, such as a radio, would fill the transcript and keep the conversation from
      // ending.
      const text = i18n.t("common:companion.panel.notCaught");
      if (getState().messages.at(-1)?.text !== text) controller.addTurn("system", text);
    }),
    on("companion:agent-transcript-delta", ({ delta }) => {
      // The first delta opens a turn and later ones extend it, until handOver clears the id.
      answerId ??= controller.startTurn({ from: "assistant" });
      controller.appendDelta(answerId, delta);
    }),
    on("companion:action-requested", async ({ conversationId, callId, actionId, args }) => {
      // Read before the wait, so that the action gets the chat that was active when it was
      // requested, even if the user switches meanwhile.
      const chatId = activeChatId();
      await whenRested();
      // Checked after the wait, because the conversation can be closed while it lasts.
      if (view.isClosed()) return;
      // An exception becomes a result as well, so the host learns that the call failed.
      const output = await invokeCompanionAction(actionId, args, chatId).catch((error) => ({
        ok: false,
        code: "dispatcher-threw",
        message: getErrorMessage(error),
      }));
      invokeIpc("companion:tool-result", { conversationId, callId, output }).catch(ignore);
    }),
    on("companion:view-requested", ({ conversationId, callId, part, isLocal }) => {
      // After closing, the host still gets a reply to its call, but null instead of a description.
      const output = view.isClosed() ? null : describeWindow(part, isLocal);
      invokeIpc("companion:tool-result", { conversationId, callId, output }).catch(ignore);
    }),
    on("companion:guide-requested", async ({ targetIds, text, explanations }) => {
      await whenRested();
      if (!view.isClosed()) useCompanionGuideStore.getState().startPath(targetIds, text, explanations);
    }),
    on("companion:ask-heavy-requested", ({ question }) => {
      // A question of 130 characters is shown as its first 100 and an ellipsis; one of exactly 100
      // stays whole.
      const short = question.length > 100 ? `${question.slice(0, 100)}…` : question;
      const shown = short ? `“${short}”` : i18n.t("common:companion.panel.noQuestion");
      controller.addTurn("system", i18n.t("common:companion.panel.askingHeavy", { question: shown }));
    }),
    on("companion:close-requested", () => view.isClosed() || view.onCloseRequested()),
    on("companion:error", ({ message, code }) => {
      if (code === "unknown-conversation") return controller.breakOff();
      setState({
        panelStatus: "error",
        panelError: { message: describeFailure(code, message), code },
        livePartial: null,
      });
    }),
    on("companion:phase", ({ phase }) => {
      // Any phase event also lifts an earlier error status, but the error itself stays in
      // panelError. The speaking time survives only in the "speaking" phase.
      setState({
        panelStatus: "ready",
        isThinking: phase === "transcribing" || phase === "thinking",
        ...(phase !== "speaking" && { speakStartedAt: 0 }),
      });
      if (phase !== "ready") view.onAnswering();
    }),
  ];

  function command(name: Command): void {
    if (conversationId) invokeIpc(`companion:${name}`, { conversationId }).catch(ignore);
  }

  async function begin({ messages = [], recap = "", tourOfferedAt }: Partial<CompanionHistory>) {
    const onboardingFacts = loadProjectOnboardingFacts(projectRoot) ?? undefined;
    const [tourOffer, { companionName }] = await Promise.all([
      tourOfferedAt ? undefined : buildCompanionTourOffer(projectContext),
      readOnboardingFacts(),
    ]);
    // Only the end of a long transcript is sent: of 55 messages, the last 40. Without onboarding
    // facts there is no greeting either.
    const answer = await invokeIpc("companion:start", {
      projectRoot,
      mode: "voice",
      projectContext,
      priorTranscript: messages.slice(-40),
      recap,
      onboardingFacts,
      tourOffer,
      tools: buildCompanionToolList(),
      targets: UI_ELEMENT_CATALOGUE.map(({ id, summary }) => ({ id, summary })),
      greeting: onboardingFacts && composeWorkspaceGreeting({ ...onboardingFacts, companionName }),
      closeWords: i18n.t("common:companion.panel.closeWords"),
      ...activeModels(),
    });
    // The host can also refuse by answering without an id. Throwing sends this case through the
    // same cleanup in start() as a rejected call.
    if (!answer.conversationId)
      throw new Error(
        describeFailure(answer.code, answer.error ?? i18n.t("common:companion.panel.startFailed")),
      );
    conversationId = answer.conversationId;
    // Marked only once the conversation has started, so a failed start doesn't use up the offer.
    if (tourOffer) controller.markTourOffered();
    setState({ panelStatus: "ready" });
  }

  return {
    command,
    async start(saved: Partial<CompanionHistory>): Promise<void> {
      setState({ panelStatus: "connecting", panelError: null });
      subscriptions = subscribe();
      await begin(saved).catch((error) => {
        // A failed start leaves no listeners behind. The error is shown and also rethrown, so the
        // caller knows that nothing is running.
        for (const unsubscribe of subscriptions) unsubscribe();
        setState({ panelStatus: "error", panelError: { message: getHostErrorMessage(error) } });
        throw error;
      });
    },
    async requestRecap(): Promise<string> {
      // Gives an empty string if there is no conversation or no recap. Unlike the other requests,
      // a rejected one is passed on to the caller.
      return (
        (conversationId && (await invokeIpc("companion:request-recap", { conversationId })).data?.recap) ?? ""
      );
    },
    /** Cancels the current answer, also if it hasn't started. */
    stopAnswer(): void {
      // The turn passes to the user at once, without waiting for the host to confirm.
      command("realtime-cancel-response");
      handOver();
    },
    appendAudio(audio: string): void {
      if (conversationId) invokeIpc("companion:append-audio", { conversationId, audio }).catch(ignore);
    },
    /** Requests a new answer after one has failed. The question is already in the transcript. */
    askAgain(): void {
      if (!conversationId) return;
      const note = "SYSTEM_STATUS: Your last answer didn't reach the user. Answer what they said last.";
      setState({ isAwaitingReply: true });
      patience.renew();
      invokeIpc("companion:inject-status", { conversationId, note, speak: true }).catch(ignore);
    },
    /**
     * Returns whether the host has received the text. The host sends it back, and only then is it added to the
     * transcript.
     */
    async sendText(text: string): Promise<boolean> {
      if (!conversationId) return false;
      const fail = (message: string) => {
        setState({ panelError: { message }, isAwaitingReply: false });
        return false;
      };
      if (new TextEncoder().encode(text).length > MOST_BYTES)
        return fail(i18n.t("common:companion.panel.tooLong"));
      // Set before the request, because the transcript event may arrive before the request is
      // answered and reads this flag.
      setState({ isAwaitingReply: true });
      patience.renew();
      const answer = await invokeIpc("companion:submit-text", { conversationId, text }).catch(
        () => undefined,
      );
      return (
        answer?.ok ||
        fail(describeFailure(answer?.code, answer?.error ?? i18n.t("common:companion.panel.sendFailed")))
      );
    },
    end(): void {
      // Has to come before the id is cleared, since command() sends nothing without one.
      command("end");
      conversationId = undefined;
      for (const unsubscribe of subscriptions) unsubscribe();
      patience.end();
      answerId = undefined;
      finishActions();
      setState({
        panelStatus: "idle",
        livePartial: null,
        speakStartedAt: 0,
        isAwaitingReply: false,
        isThinking: false,
      });
      view.onEnd();
    },
  };
}
