import { setTimeout as wait } from "node:timers/promises";
import { VoiceErrorCode } from "../../../contract";
import { SpeechError } from "../speech/audioServer";
import type { Speech } from "../speech/createSpeech";
import type { Pcm } from "../speech/pcm";
import { createPieceCutter } from "./pieceCutter";

interface TranscriptionOptions {
  speech: Pick<Speech, "transcribe">;
  signal: AbortSignal;
  /** how long to wait before each further try of a piece */
  retryWaitsMs: readonly number[];
  /** the user is waiting for the text, so a server that timed out isn't asked again */
  isLive?: boolean;
  /** all the text so far */
  onText?(text: string): void;
}

/** Turns a recording into text, piece by piece while it goes on, so that only the last piece is left at its end. */
export function startTranscription({ speech, signal, retryWaitsMs, isLive, onText }: TranscriptionOptions) {
  let hasSpeech = false;
  let text = Promise.resolve("");
  let settle: (text: Promise<string>) => void;
  /** fails as soon as a piece does */
  const result = new Promise<string>((resolve) => {
    settle = resolve;
  });

  async function transcribe(piece: Pcm): Promise<string> {
    for (const waitMs of retryWaitsMs) {
      try {
        return await speech.transcribe(piece, signal);
      } catch (error) {
        const isFinal =
          error instanceof SpeechError &&
          (error.code === VoiceErrorCode.INVALID_KEY || (isLive && error.isTimeout));
        if (isFinal) throw error;
        await wait(waitMs, undefined, { signal });
      }
    }
    return speech.transcribe(piece, signal);
  }

  const cutter = createPieceCutter((piece) => {
    hasSpeech = true;
    const next = text.then(async (before) => {
      const all = `${before} ${await transcribe(piece)}`.trim();
      onText?.(all);
      return all;
    });
    next.catch(() => settle(next));
    text = next;
  });

  return {
    result,
    add: cutter.add,
    /** answers whether there was speech */
    end(): boolean {
      cutter.end();
      settle(text);
      return hasSpeech;
    },
  };
}
