/*
 * Has the host turn a text into sound, and plays the sound once all of it has arrived. `speakText`
 * ends the previous utterance, subscribes to the host's events and then sends the text. Chunks are
 * collected until the host reports the end, and a timer as long as the sound then resolves the
 * promise. `pending` is the utterance in progress, and its `finish` is the common way out for
 * success, failure and stopping.
 */
import { getHostErrorMessage } from "../../core";
import { resume } from "../capture/openMicrophone";
import { bytesOfBase64 } from "../capture/pcm16";
import { fadeOut, getAudioContext, playerState, playPcm16Chunks } from "./player";

/** used if the host reports no sample rate */
const DEFAULT_RATE = 22_050;

export interface SpeakOptions {
  voiceName?: string;
  instructions?: string;
  speed?: number;
  /** called with the reason before the result is false */
  onError?(message: string): void;
}

interface Utterance {
  eventId?: string;
  chunks: Uint8Array[];
  bytes: number;
  finish(isSaid: boolean): void;
}

let pending: Utterance | undefined;

/**
 * Speaks a text, and stops the one that is being spoken. Returns false only after a failure, not if it was stopped or
 * replaced.
 */
export async function speakText(text: string, options: SpeakOptions = {}): Promise<boolean> {
  // A blank text counts as said, and doesn't interrupt what is being spoken.
  if (!text.trim()) return true;
  const { ttsAPI } = window;
  const { voiceName: voice, instructions, speed, onError } = options;
  stopSpeech();
  resume(getAudioContext());

  return new Promise((resolve) => {
    let rate = DEFAULT_RATE;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const utterance: Utterance = {
      chunks: [],
      bytes: 0,
      // Unsubscribing here also keeps late chunks of a stopped utterance from being played.
      finish(isSaid) {
        for (const unsubscribe of subscriptions) unsubscribe();
        clearTimeout(timer);
        pending = undefined;
        resolve(isSaid);
      },
    };
    const fail = (message: string) => {
      // An utterance that was stopped or replaced has already been answered, so its late errors
      // aren't reported.
      if (pending !== utterance) return;
      onError?.(message);
      utterance.finish(false);
    };
    // Events are matched by the id from the answer to `speak`. An exception in a step, such as one
    // during decoding or playback, ends the utterance as a failure.
    const ifOurs = (eventId: string, step: () => void) => {
      try {
        if (utterance.eventId && eventId === utterance.eventId) step();
      } catch (error) {
        fail(getHostErrorMessage(error));
      }
    };
    const subscriptions = [
      ttsAPI.onSessionReady(({ outputSampleRateHz }) => {
        // A rate of 0 or none keeps the present one.
        rate = outputSampleRateHz || rate;
      }),
      ttsAPI.onAudioChunk(({ eventId, audio }) =>
        ifOurs(eventId, () => {
          const bytes = bytesOfBase64(audio);
          utterance.chunks.push(bytes);
          utterance.bytes += bytes.length;
        }),
      ),
      ttsAPI.onAudioDone(({ eventId }) =>
        ifOurs(eventId, () => {
          if (utterance.bytes === 0) return utterance.finish(true);
          const seconds = playPcm16Chunks(utterance.chunks, utterance.bytes, rate);
          // The last argument is passed to `finish` as `isSaid`. A sound of 1.5 s resolves the
          // promise after 1500 ms.
          timer = setTimeout(utterance.finish, Math.ceil(1000 * seconds), true);
        }),
      ),
      ttsAPI.onError(({ message }) => fail(message)),
    ];
    // Has to be set before `speak` is called, because `fail` ignores utterances that aren't
    // pending.
    pending = utterance;
    ttsAPI.speak({ text, voice, instructions, speed }).then(
      ({ ok, eventId, error = "" }) => {
        if (ok) utterance.eventId = eventId;
        else fail(error);
      },
      (error) => fail(getHostErrorMessage(error)),
    );
  });
}

/**
 * Fades out what can be heard, and resolves the waiting `speakText` with true, since stopping
 * isn't a failure.
 */
export function stopSpeech(): void {
  fadeOut();
  pending?.finish(true);
}

/** For debugging in the browser's console. */
export const speechDebug = {
  getState: () => ({
    ...playerState(),
    activeEventId: pending?.eventId ?? null,
    pendingChunkCount: pending?.chunks.length ?? 0,
    pendingByteLength: pending?.bytes ?? 0,
  }),
  speak: (text: string) => speakText(text),
};
