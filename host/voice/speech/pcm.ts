import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { createPause } from "../../async/createPause";

/** Audio samples in mono. Their rate is `SPEECH_SAMPLE_RATE`, unless another one is given with them. */
export type Pcm = Int16Array;

export const FRAME_MS = 20;
export const FRAME = (SPEECH_SAMPLE_RATE * FRAME_MS) / 1000;
/** Audio is divided into frames of 20 ms. A frame whose level (see `levelOf`) is higher than this counts as speech. */
export const SPEECH_LEVEL = 0.008;
export const MIN_SPEECH_MS = 200;
const MARGIN_MS = 300;

/**
 * Turns bytes into audio samples. The bytes are copied, since they may begin at an odd position in their buffer, and an
 * `Int16Array` can't.
 */
export const pcmOfBytes = (bytes: Uint8Array): Pcm =>
  new Int16Array(new Uint8Array(bytes.subarray(0, bytes.length & ~1)).buffer);
export const bytesOfPcm = (pcm: Pcm): Buffer => Buffer.from(pcm.buffer, pcm.byteOffset, pcm.byteLength);
/**
 * Reads audio that Vantre's window has sent. Anything but a text is ignored. If a window sent an object with a huge
 * `length` instead, `Buffer.from` would fill the memory.
 */
export const decodeChunk = (base64: string): Pcm =>
  pcmOfBytes(Buffer.from(typeof base64 === "string" ? base64 : "", "base64"));
export const joinPcm = (parts: Pcm[]): Pcm => pcmOfBytes(Buffer.concat(parts.map(bytesOfPcm)));
export const durationMs = (samples: number): number => (samples * 1000) / SPEECH_SAMPLE_RATE;

export function* slices(pcm: Pcm, length: number): Generator<Pcm> {
  for (let at = 0; at < pcm.length; at += length) yield pcm.subarray(at, at + length);
}

/** The loudness as a root mean square, from 0 to 1. */
export function levelOf(pcm: Pcm): number {
  let sum = 0;
  for (let at = 0; at < pcm.length; at++) sum += pcm[at] * pcm[at];
  return Math.sqrt(sum / (pcm.length || 1)) / 32768;
}

const isLoud = (frame: Pcm) => levelOf(frame) > SPEECH_LEVEL;

export const loudMs = (pcm: Pcm): number =>
  durationMs([...slices(pcm, FRAME)].reduce((sum, frame) => sum + (isLoud(frame) ? frame.length : 0), 0));

/** The audio without the long silence at its beginning and end, or null if it contains no speech. */
export function spokenPart(pcm: Pcm): Pcm | null {
  const loud = [...slices(pcm, FRAME)].map(isLoud);
  if (loud.filter(Boolean).length * FRAME_MS < MIN_SPEECH_MS) return null;
  const margin = MARGIN_MS / FRAME_MS;
  return pcm.subarray(
    Math.max(0, loud.indexOf(true) - margin) * FRAME,
    (loud.lastIndexOf(true) + 1 + margin) * FRAME,
  );
}

export const tone = (ms: number, hertz = 220, rate = SPEECH_SAMPLE_RATE): Pcm =>
  Int16Array.from(
    { length: (ms * rate) / 1000 },
    (_, at) => 8000 * Math.sin((2 * Math.PI * hertz * at) / rate),
  );

const REACH = 12;
const TAPS = 2 * REACH;

/** Changes the sample rate. A low-pass filter removes high frequencies, which would become noise at a lower rate. */
export async function resample(pcm: Pcm, from: number, to: number): Promise<Pcm> {
  if (from === to) return pcm;
  const cutoff = 0.92 * Math.min(1, to / from);
  /** A new sample usually lies somewhere between two old ones. Each possible position needs its own filter. */
  const filters: Float32Array[] = [];
  const result = new Int16Array(Math.floor((pcm.length * to) / from));
  const fill = (start: number, end: number) => {
    for (let at = start; at < end; at++) {
      const phase = (at * from) % to;
      const first = (at * from - phase) / to - REACH + 1;
      filters[phase] ??= lowPass(phase / to, cutoff);
      const filter = filters[phase];
      const lastTap = Math.min(TAPS, pcm.length - first);
      let sum = 0;
      for (let tap = Math.max(0, -first); tap < lastTap; tap++) sum += pcm[first + tap] * filter[tap];
      result[at] = Math.max(-32768, Math.min(32767, Math.round(sum)));
    }
  };
  const pause = createPause();
  for (let at = 0; at < result.length; at += 4096) {
    fill(at, Math.min(result.length, at + 4096));
    await pause();
  }
  return result;
}

/** The weights of a low-pass filter: a sinc function under a Hann window. */
function lowPass(offset: number, cutoff: number): Float32Array {
  const weights = Float32Array.from({ length: TAPS }, (_, tap) => {
    const x = Math.PI * (tap - REACH + 1 - offset);
    return (x === 0 ? cutoff : Math.sin(x * cutoff) / x) * (1 + Math.cos(x / REACH));
  });
  const total = weights.reduce((sum, weight) => sum + weight);
  return weights.map((weight) => weight / total);
}
