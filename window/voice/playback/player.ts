/*
 * Plays 16-bit mono sound, one utterance at a time, and measures how loud it is. A sound runs from
 * its source through its own gain node into one shared analyser, and from there to the speakers.
 * The module's variables hold the sound that is playing and the one that is fading out, so a new
 * sound can start while the old one fades.
 */
import { prefersReducedMotion } from "../../kit";

interface Sound {
  source: AudioBufferSourceNode;
  gain: GainNode;
}

let context: AudioContext | undefined;
let analyser: AnalyserNode | undefined;
let active: Sound | undefined;
let fading: { sound: Sound; timer: ReturnType<typeof setTimeout> } | undefined;

/** The audio context that all playback in the window shares. */
export function getAudioContext(): AudioContext {
  context ??= new AudioContext();
  return context;
}

function silence({ source, gain }: Sound): void {
  source.stop();
  source.disconnect();
  gain.disconnect();
}

/** Returns the duration in seconds. */
export function playPcm16Chunks(
  chunks: readonly Uint8Array[],
  totalBytes: number,
  sampleRate: number,
): number {
  const context = getAudioContext();
  // A sound that is still playing is cut off without a fade. Callers that want one call `fadeOut`
  // first.
  if (active) silence(active);
  const bytes = new Uint8Array(totalBytes);
  let filled = 0;
  for (const chunk of chunks) {
    bytes.set(chunk, filled);
    filled += chunk.length;
  }
  // The chunks were joined first because a sample may be split between two of them. An odd last
  // byte is dropped: 5 bytes give 2 samples.
  const samples = new Int16Array(bytes.buffer, 0, totalBytes >> 1);
  const buffer = context.createBuffer(1, samples.length, sampleRate);
  const channel = buffer.getChannelData(0);
  // Scales to the range of Web Audio: -32768 becomes -1, and 16384 becomes 0.5.
  for (let at = 0; at < samples.length; at++) channel[at] = samples[at] / 32768;

  if (!analyser) {
    analyser = new AnalyserNode(context, { fftSize: 512, smoothingTimeConstant: 0.6 });
    analyser.connect(context.destination);
  }
  const sound = { source: new AudioBufferSourceNode(context, { buffer }), gain: new GainNode(context) };
  sound.source.connect(sound.gain).connect(analyser);
  sound.source.onended = () => {
    // `onended` arrives late, when a newer sound may already be active. That one must stay.
    if (active === sound) active = undefined;
    silence(sound);
  };
  sound.source.start();
  active = sound;
  return buffer.duration;
}

function endFade(): void {
  if (!fading) return;
  clearTimeout(fading.timer);
  silence(fading.sound);
  fading = undefined;
}

export function fadeOut(): void {
  endFade();
  if (!active) return;
  const seconds = prefersReducedMotion() ? 0.03 : 0.15;
  const { gain } = active.gain;
  const now = getAudioContext().currentTime;
  // The ramp needs a starting point at the present time, which `setValueAtTime` sets.
  gain.setValueAtTime(gain.value, now).linearRampToValueAtTime(0, now + seconds);
  // The nodes are removed 10 ms after the ramp's end, so after 160 ms for a fade of 0.15 s.
  fading = { sound: active, timer: setTimeout(endFade, Math.ceil(seconds * 1000) + 10) };
  active = undefined;
}

const levelBytes = new Uint8Array(256);

/** The current loudness of the voice, from 0 to 1. */
export function getSpeechLevel(): number {
  if (!analyser || !active) return 0;
  analyser.getByteTimeDomainData(levelBytes);
  const squares = levelBytes.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0);
  // A byte of 128 is silence. The root mean square is raised by 2.5, so 0.2 gives 0.5, and 0.4 or
  // more gives 1.
  return Math.min(1, 2.5 * Math.sqrt(squares / levelBytes.length));
}

export const playerState = () => ({
  hasAudioCtx: context !== undefined,
  audioCtxState: context?.state ?? null,
  audioCtxSampleRate: context?.sampleRate ?? null,
  hasAnalyser: analyser !== undefined,
  hasActiveSource: active !== undefined,
  currentLevel: getSpeechLevel(),
});
