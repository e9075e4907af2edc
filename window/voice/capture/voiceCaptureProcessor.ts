// Runs on the audio thread, so that recording continues while the window is busy. The build writes it to a separate
// file.

/** the same as `SPEECH_SAMPLE_RATE` in the contract */
const TARGET_SAMPLE_RATE = 24_000;
const TARGET_INPUT_CHUNK_SIZE = 4096;
const BASE64_ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

declare const sampleRate: number;
declare class AudioWorkletProcessor {
  port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

/** Needed because `btoa` doesn't exist on the audio thread. */
export function bytesToBase64(bytes: Uint8Array): string {
  const characters = new Array<string>(Math.ceil(bytes.length / 3) * 4);
  for (let at = 0, out = 0; at < bytes.length; at += 3) {
    const group = (bytes[at] << 16) | ((bytes[at + 1] ?? 0) << 8) | (bytes[at + 2] ?? 0);
    for (let place = 0; place < 4; place++)
      characters[out++] = at + place > bytes.length ? "=" : BASE64_ALPHABET[(group >> (18 - 6 * place)) & 63];
  }
  return characters.join("");
}

export function encodeSamplesToBase64PCM16(samples: Float32Array, sourceSampleRate: number): string {
  const ratio = TARGET_SAMPLE_RATE / sourceSampleRate;
  const length = Math.floor(samples.length * ratio);
  const bytes = new DataView(new ArrayBuffer(length * 2));
  for (let at = 0; at < length; at++) {
    const position = at / ratio;
    const lower = Math.floor(position);
    const fraction = position - lower;
    const between =
      samples[lower] * (1 - fraction) + samples[Math.min(lower + 1, samples.length - 1)] * fraction;
    const sample = Math.max(-1, Math.min(1, between));
    bytes.setInt16(at * 2, Math.floor(sample * (sample < 0 ? 32768 : 32767)), true);
  }
  return bytesToBase64(new Uint8Array(bytes.buffer));
}

if (typeof AudioWorkletProcessor !== "undefined")
  registerProcessor(
    "voice-capture-processor",
    class VoiceCaptureProcessor extends AudioWorkletProcessor {
      private readonly buffer = new Float32Array(TARGET_INPUT_CHUNK_SIZE);
      private filled = 0;

      /** Returns true even without input, so that recording continues when the microphone is back. */
      process(inputs: Float32Array[][]): boolean {
        const quantum = inputs[0]?.[0];
        if (quantum) this.accumulateAndFlush(quantum);
        return true;
      }

      private accumulateAndFlush(quantum: Float32Array): void {
        for (const sample of quantum) {
          this.buffer[this.filled++] = sample;
          if (this.filled < TARGET_INPUT_CHUNK_SIZE) continue;
          this.port.postMessage(encodeSamplesToBase64PCM16(this.buffer, sampleRate));
          this.filled = 0;
        }
      }
    },
  );
