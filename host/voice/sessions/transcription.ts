import { setTimeout as wait } from "node:timers/promises";
import { VoiceErrorCode } from "../../../contract";
import { SpeechError } from "../speech/audioServer";
import type { Speech } from "../speech/createSpeech";
import type { Pcm } from "../speech/pcm";
import { createPieceCutter } from "./pieceCutter";

interface TranscriptionOptions {
  speech: Pick<Speech, "transcribe">;
  signal: AbortSignal;
  /** how long to wait before each new try, if a piece couldn't be transcribed */
  retryWaitsMs: readonly number[];
  /** the user is waiting for the text, so there is no new try after a timeout */
  isLive?: boolean;
  /** called with the whole text so far */
  onText?(text: string): void;
}

/**
 * Turns a recording into text. This happens piece by piece while the user is still speaking, so that little is left to
 * do at the end.
 */
export function startTranscription({ speech, signal, retryWaitsMs, isLive, onText }: TranscriptionOptions) {
  let hasSpeech = false;
  let text = Promise.resolve("");
  let settle: (text: Promise<string>) => void;
  /** Resolves to the whole text after `end`. Rejects as soon as one piece can't be transcribed. */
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
    /** returns whether there was speech */
    end(): boolean {
      cutter.end();
      settle(text);
      return hasSpeech;
    },
  };
}
