/**
 * Schedules a short fading tone for each note on one audio context, which is created at the first
 * call and then reused.
 */
const NOTES_HZ = [880, 1318.5];
const NOTE_S = 0.12;
const LOUDNESS = 0.08;

let context: AudioContext | undefined;
let endsAt = 0;

/** Plays two soft notes. If several panes call this at once, they sound only once. */
export function playChime(): void {
  context ??= new AudioContext();
  const start = context.currentTime;
  if (start < endsAt) return;
  // 2 * 0.12 blocks further calls for 0.24 seconds.
  endsAt = start + NOTES_HZ.length * NOTE_S;
  for (const [index, frequency] of NOTES_HZ.entries()) {
    const tone = new OscillatorNode(context, { frequency });
    const volume = new GainNode(context, { gain: 0 });
    const from = start + index * NOTE_S;
    volume.gain.setValueAtTime(LOUDNESS, from);
    // An exponential ramp can't reach zero.
    volume.gain.exponentialRampToValueAtTime(0.0001, from + 3 * NOTE_S);
    tone.connect(volume).connect(context.destination);
    tone.start(from);
    tone.stop(from + 3 * NOTE_S);
  }
}
