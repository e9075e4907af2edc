import { SPEECH_SAMPLE_RATE } from "../../../contract";
import type { Speech } from "../speech/createSpeech";
import { decodeChunk, durationMs, joinPcm, levelOf, type Pcm, SPEECH_LEVEL } from "../speech/pcm";

const LONGEST_QUIET_MS = 12_000;
const LONGEST_TURN_MS = 60_000;

/**
 * Collects what the user says in one turn of a voice conversation. Usually Vantre's window tells when the turn ends.
 */
export function createListener(speech: Speech, signal: AbortSignal) {
  let chunks: Pcm[] = [];
  let spokenMs = 0;
  let quietMs = 0;
  /** a transcript that is made as soon as the user pauses; it's dropped if they go on speaking */
  let guess: Promise<string> | undefined;

  const transcribe = () => speech.transcribe(joinPcm(chunks), signal);
  function clear(): void {
    chunks = [];
    spokenMs = quietMs = 0;
    guess = undefined;
  }

  return {
    clear,
    /** Returns true if the turn has to end: the user was quiet for too long, or has spoken for too long. */
    append(audio: string): boolean {
      const pcm = decodeChunk(audio);
      const level = levelOf(pcm);
      // The window sends pure silence while it isn't the user's turn.
      if (level === 0) return false;
      chunks.push(pcm);
      const isLoud = level > SPEECH_LEVEL;
      if (!isLoud && spokenMs === 0) {
        // Keeps the last second, since a word can begin quietly.
        chunks = [joinPcm(chunks).subarray(-SPEECH_SAMPLE_RATE)];
        return false;
      }
      if (isLoud) guess = undefined;
      spokenMs += durationMs(pcm.length);
      quietMs = isLoud ? 0 : quietMs + durationMs(pcm.length);
      return quietMs >= LONGEST_QUIET_MS || spokenMs >= LONGEST_TURN_MS;
    },
    speculate(tell: (partial: string) => void): void {
      if (guess) return;
      const mine = transcribe();
      guess = mine;
      mine.then(
        (text) => guess === mine && text && tell(text),
        () => {
          if (guess === mine) guess = undefined;
        },
      );
    },
    dropGuess(): void {
      guess = undefined;
    },
    take(): Promise<string> {
      const words = guess ?? transcribe();
      clear();
      return words;
    },
  };
}
