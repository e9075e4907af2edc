/*
 * Ties a voice loop and a realtime runtime together for one project and returns the handle that
 * the panel uses to stop answers, send text and switch the voice. Opening continues after the
 * handle has been returned, and a voice setting made meanwhile is stored and applied once the
 * session is live. Local flags record whether the session is live or closed, whether an answer is
 * running and who has the turn.
 */
import { i18n } from "../../i18n";
import { refuseOpenQuestions } from "../actions/confirmationStores";
import { hasMicrophone, VoiceLoop } from "../audio/VoiceLoop";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { getCompanionProjectContext } from "../session/projectContext";
import { createCompanionRealtimeRuntime, type RealtimeRuntime } from "../session/realtimeRuntime";
import { useCompanionSessionStore } from "../session/sessionStore";
import { noteMicrophone, useCompanionTalkStore } from "./talkStore";

const { getState, setState } = useCompanionSessionStore;

export type PanelSession = ReturnType<typeof openPanelSession>;

/**
 * Connects microphone, loudspeaker and conversation for one project until `close` is called. With `asksAgain`, the
 * companion answers the user's last message.
 */
export function openPanelSession(projectRoot: string, onCloseRequested: () => void, asksAgain: boolean) {
  const controller = getCompanionSessionController();
  // Undefined until the project context has loaded; until then `sendText` gives false.
  let runtime: RealtimeRuntime | undefined;
  let isClosed = false;
  let isLive = false;
  let wantsVoice = false;
  let isAnswering = false;
  let hasUserTheTurn = false;
  const voice = new VoiceLoop({
    getAgentSpeakStartedAt: () => getState().speakStartedAt,
    getLivePartial: () => getState().livePartial ?? "",
    forwardChunk: (chunk) => runtime?.appendAudio(chunk),
    forceCommit: () => runtime?.command("force-commit"),
    speculate: () => runtime?.command("speculate"),
    cancelSpeculation: () => runtime?.command("cancel-speculation"),
    onTurnModeChange(owner) {
      hasUserTheTurn = owner === "user";
      showListening();
    },
    cancelResponse() {
      // The user has interrupted the answer and already has the turn.
      isAnswering = false;
      stopAnswer();
    },
  });

  function showListening(): void {
    // After closing, the next session sets `isListening`.
    if (!isClosed) setState({ isListening: hasUserTheTurn && voice.isHearing() });
  }

  function stopAnswer(): void {
    voice.silence();
    runtime?.stopAnswer();
  }

  // Brings the microphone in line with `isLive` and `wantsVoice`. It runs after opening and on
  // each `setVoice`, so either may come first. An unknown microphone state (undefined) counts as
  // present here; only false leads to `breakOff`.
  function applyInputMode(): void {
    if (!isLive || !wantsVoice)
      return useCompanionTalkStore.getState().hasMicrophone === false
        ? voice.breakOff()
        : voice.stopListening();
    runtime?.command("wake-up");
    // During an answer the agent keeps the turn, and `onHandOver` passes it on later.
    if (!isAnswering) voice.giveTurnToUser();
    if (getState().panelError?.code === "mic-unavailable") setState({ panelError: null });
    const opened = voice.listen(async () => {
      setState({
        panelError: { message: i18n.t("common:companion.panel.noMicrophone"), code: "mic-unavailable" },
      });
      // If no microphone is left, `noteMicrophone` is enough to make a spoken conversation fall
      // back to text. If there still is one, text has to be chosen explicitly.
      const isThere = await hasMicrophone();
      noteMicrophone(isThere);
      // A broken microphone is opened again only when the user asks for it.
      if (isThere) useCompanionTalkStore.setState({ chosenMode: "text" });
    });
    void opened.then(showListening);
  }

  function stop(): void {
    // Both `onEnd` and `close` lead here. A second call must not reset `isListening` or `hears`,
    // which may belong to the next session by then.
    if (isClosed) return;
    isClosed = true;
    isLive = false;
    voice.dispose();
    refuseOpenQuestions();
    setState({ isListening: false });
    // Also needed after a long silence, when the companion's button may still show that the microphone is on.
    useCompanionTalkStore.setState({ hears: false });
  }

  async function open(): Promise<void> {
    setState({ panelStatus: "connecting", panelError: null });
    const projectContext = await getCompanionProjectContext(projectRoot);
    // If the session was closed while the context was loading, no runtime is created.
    if (isClosed) return;
    runtime = createCompanionRealtimeRuntime({
      projectContext,
      player: voice.player,
      onCloseRequested,
      isClosed: () => isClosed,
      onEnd: stop,
      onAnswering() {
        if (isClosed) return;
        isAnswering = true;
        voice.giveTurnToAgent();
      },
      onHandOver() {
        // There is nothing to hand over once the user has interrupted the answer, because they
        // already have the turn.
        if (isClosed || !isAnswering) return;
        isAnswering = false;
        voice.handOver();
      },
    });
    await controller.open(projectRoot, runtime);
    // Closing during the start leaves this false, so the microphone isn't opened afterwards.
    isLive = !isClosed;
    if (isLive && asksAgain) runtime.askAgain();
    applyInputMode();
  }
  // The runtime has already shown the error.
  open().catch(() => {});

  return {
    stopAnswer,
    sendText: async (text: string) => (await runtime?.sendText(text)) ?? false,
    setVoice(isOn: boolean): void {
      wantsVoice = isOn;
      applyInputMode();
    },
    // The voice loop is disposed of at once, while the controller may still be waiting for a
    // recap.
    close(): void {
      stop();
      void controller.close();
    },
  };
}
