import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { type Microphone, openMicrophone, useDictationStore } from "../../voice";
import { CompanionAudioPlayer } from "./CompanionAudioPlayer";
import { createCompanionTurnDetector, type TurnCallbacks, type TurnEnvironment } from "./turnDetector";

const POLL_MS = 50;
/** Lets the room fall silent, or the companion would answer its own echo. */
const COOLDOWN_MS = 350;

export const hasMicrophone = (): Promise<boolean> =>
  navigator.mediaDevices.enumerateDevices().then(
    (devices) => devices.some(({ kind }) => kind === "audioinput"),
    () => false,
  );

/** Loudspeaker, microphone and turn detector of one conversation. */
export class VoiceLoop {
  readonly player = new CompanionAudioPlayer();
  readonly detector;
  private microphone?: Microphone;
  /** a microphone that opens late is no longer wanted when this has changed */
  private generation = 0;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(wiring: TurnEnvironment & TurnCallbacks) {
    this.detector = createCompanionTurnDetector(wiring, wiring);
  }

  /** Goes on with another microphone when its own is lost. `onFailure` hears when none opens. */
  async listen(onFailure: () => void): Promise<void> {
    this.stopListening();
    const { generation, detector } = this;
    const isWanted = () => generation === this.generation;
    try {
      const microphone = await openMicrophone({
        sampleRate: SPEECH_SAMPLE_RATE,
        onChunk(chunk) {
          // Whoever dictates speaks to a chat.
          if (isWanted() && !useDictationStore.getState().isListening) detector.handleChunk(chunk);
        },
        onLost: () => isWanted() && void this.listen(onFailure),
      });
      if (isWanted()) this.microphone = microphone;
      else microphone.close();
    } catch {
      if (isWanted()) onFailure();
    }
  }

  stopListening(): void {
    this.generation++;
    this.microphone?.close();
    this.microphone = undefined;
  }

  giveTurnToAgent(): void {
    clearTimeout(this.timer);
    this.detector.closeUserTurn();
  }

  giveTurnToUser(): void {
    clearTimeout(this.timer);
    this.detector.openUserTurn();
  }

  /** Gives the user the turn once the voice has died away. */
  handOver(onDrained?: () => void): void {
    clearTimeout(this.timer);
    if (this.player.isPlaying()) this.timer = setTimeout(() => this.handOver(onDrained), POLL_MS);
    else {
      this.timer = setTimeout(this.detector.openUserTurn, COOLDOWN_MS);
      onDrained?.();
    }
  }

  /** The user talks over the voice, or stops it. */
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
