import {
  FRAME,
  FRAME_MS,
  joinPcm,
  levelOf,
  MIN_SPEECH_MS,
  type Pcm,
  SPEECH_LEVEL,
  slices,
} from "../speech/pcm";

const frames = (ms: number) => ms / FRAME_MS;
const PAUSE = frames(600);
const SHORTEST = frames(2000);
const LONGEST = frames(25_000);
/** If there is no pause, the audio is cut at the quietest point after this time. */
const EARLIEST_FORCED_CUT = frames(15_000);

/**
 * Cuts a recording into pieces while it's being made, if possible at pauses in the speech. `take` is called with each
 * piece that contains speech.
 */
export function createPieceCutter(take: (piece: Pcm) => void) {
  const held: Pcm[] = [];
  const levels: number[] = [];
  let rest: Pcm = new Int16Array();
  let quiet = 0;

  function cut(count: number): void {
    const piece = held.splice(0, count);
    const loud = levels.splice(0, count).filter((level) => level > SPEECH_LEVEL);
    quiet = Math.min(quiet, held.length);
    if (loud.length >= frames(MIN_SPEECH_MS)) take(joinPcm(piece));
  }

  function addFrame(frame: Pcm): void {
    const level = levelOf(frame);
    held.push(frame);
    levels.push(level);
    quiet = level > SPEECH_LEVEL ? 0 : quiet + 1;
    if (quiet >= PAUSE && held.length >= SHORTEST) cut(held.length - PAUSE / 2);
    else if (held.length >= LONGEST) cut(levels.lastIndexOf(Math.min(...levels.slice(EARLIEST_FORCED_CUT))));
  }

  return {
    add(chunk: Pcm): void {
      const all = joinPcm([rest, chunk]);
      const whole = all.length - (all.length % FRAME);
      rest = all.subarray(whole);
      for (const frame of slices(all.subarray(0, whole), FRAME)) addFrame(frame);
    },
    end(): void {
      if (rest.length > 0) addFrame(rest);
      cut(held.length);
    },
  };
}
