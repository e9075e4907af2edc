import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { type Microphone, openMicrophone, useDictationStore } from "../../voice";
import { CompanionAudioPlayer } from "./CompanionAudioPlayer";
import { createCompanionTurnDetector, type TurnCallbacks, type TurnEnvironment } from "./turnDetector";

const POLL_MS = 50;
/** Lets the room fall silent, or the companion would answer its own echo. */
const COOLDOWN_MS = 350;
/** A microphone that was lost sooner has failed, and isn't opened again and again. */
const LASTING_MS = 3000;
const MOST_FAILURES = 3;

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

  /** Not while the browser still asks the user for the microphone. */
  isHearing = (): boolean => this.microphone !== undefined;

  /** Goes on with another microphone when its own is lost. `onFailure` hears when none opens, or lasts. */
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
          // Dictated words are meant for a chat, and not for the companion.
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

  /** The microphone is gone. What was said until then still counts. */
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
