import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { type Microphone, openMicrophone, useDictationStore } from "../../voice";
import { CompanionAudioPlayer } from "./CompanionAudioPlayer";
import { createCompanionTurnDetector, type TurnCallbacks, type TurnEnvironment } from "./turnDetector";

const POLL_MS = 50;
/** A pause after the companion's voice, so that it doesn't react to its own echo. */
const COOLDOWN_MS = 350;
/** A microphone that is lost sooner than this counts as failed. After several failures it isn't opened again. */
const LASTING_MS = 3000;
const MOST_FAILURES = 3;

export const hasMicrophone = (): Promise<boolean> =>
  navigator.mediaDevices.enumerateDevices().then(
    (devices) => devices.some(({ kind }) => kind === "audioinput"),
    () => false,
  );

/** The loudspeaker, microphone and turn detector of one conversation. */
export class VoiceLoop {
  readonly player = new CompanionAudioPlayer();
  readonly detector;
  private microphone?: Microphone;
  /** increases when listening stops, so that a microphone which opens too late is closed again */
  private generation = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(wiring: TurnEnvironment & TurnCallbacks) {
    this.detector = createCompanionTurnDetector(wiring, wiring);
  }

  /** False while the browser is still asking the user for permission. */
  isHearing = (): boolean => this.microphone !== undefined;

  /**
   * Opens the microphone, and another one if it's lost. Calls `onFailure` when none can be opened or they keep failing.
   */
  async listen(onFailure: () => void, failures = 0): Promise<void> {
    this.stopListening();
    const { generation, detector } = this;
    const openedAt = Date.now();
    const isWanted = () => generation === this.generation;
    const fail = () => {
      this.breakOff();
      onFailure();
    };
    try {
      const microphone = await openMicrophone({
        sampleRate: SPEECH_SAMPLE_RATE,
        onChunk(chunk) {
          // Dictated words are meant for a chat, not for the companion.
          if (isWanted() && !useDictationStore.getState().isListening) detector.handleChunk(chunk);
        },
        onLost: () => {
          if (!isWanted()) return;
          const failed = Date.now() - openedAt < LASTING_MS ? failures + 1 : 0;
          if (failed < MOST_FAILURES) void this.listen(onFailure, failed);
          else fail();
        },
      });
      if (isWanted()) this.microphone = microphone;
      else microphone.close();
    } catch {
      if (isWanted()) fail();
    }
  }

  stopListening(): void {
    this.generation++;
    this.microphone?.close();
    this.microphone = undefined;
  }

  /** Ends the user's turn when the microphone is lost. What they have said so far still counts. */
  breakOff(): void {
    clearTimeout(this.timer);
    this.stopListening();
    this.detector.breakOff();
  }

  giveTurnToAgent(): void {
    clearTimeout(this.timer);
    this.detector.closeUserTurn();
  }

  giveTurnToUser(): void {
    clearTimeout(this.timer);
    this.detector.openUserTurn();
  }

  /** Gives the user the turn after the companion's voice has ended. */
  handOver(onDrained?: () => void): void {
    clearTimeout(this.timer);
    if (this.player.isPlaying()) this.timer = setTimeout(() => this.handOver(onDrained), POLL_MS);
    else {
      this.timer = setTimeout(this.detector.openUserTurn, COOLDOWN_MS);
      onDrained?.();
    }
  }

  /** Stops the companion's voice, because the user interrupts it. */
  silence(): void {
    clearTimeout(this.timer);
    this.player.cancel();
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.stopListening();
    this.player.dispose();
  }
}
