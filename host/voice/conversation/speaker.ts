import { setTimeout as sleep } from "node:timers/promises";
import { SPEECH_SAMPLE_RATE } from "../../../contract";
import { bytesOfPcm, durationMs, type Pcm, slices } from "../speech/pcm";

const CHUNK = SPEECH_SAMPLE_RATE / 10;
/**
 * Audio is sent to Vantre's window this long before it's played there. If the user interrupts, the window still plays
 * what it has got. So this time is short.
 */
const AHEAD_MS = 200;
const SENTENCE = /^.*?(?:[.!?…]["')*]*\s|[。！？\n])|^.{300,400}\s/s;

const withoutCode = (text: string) => text.replace(/```.*?(?:```|$)/gs, "\n");
const withoutMarks = (text: string) =>
  text
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/^\s*(?:#+|[->*])\s|[*`~|]|\b_|_\b/g, "")
    .trim();

/** Speaks a text sentence by sentence, while the model is still writing it. */
export function createSpeaker(
  synthesise: (sentence: string) => Promise<Pcm>,
  send: (audio: string) => void,
  signal: AbortSignal,
) {
  let written = "";
  let taken = 0;
  let playsUntil = 0;
  let failure: Error | undefined;
  /** Resolves when the previous sentence begins to play. Only then is the next sentence turned into audio. */
  let begun: Promise<unknown> = Promise.resolve();
  let played: Promise<void> = Promise.resolve();

  async function waitUntil(time: number): Promise<void> {
    const ms = time - performance.now();
    if (ms > 0) await sleep(ms, undefined, { signal }).catch(() => {});
  }

  async function play(pcm?: Pcm): Promise<void> {
    for (const chunk of pcm ? slices(pcm, CHUNK) : []) {
      await waitUntil(playsUntil - AHEAD_MS);
      if (signal.aborted) return;
      playsUntil = Math.max(playsUntil, performance.now()) + durationMs(chunk.length);
      send(bytesOfPcm(chunk).toString("base64"));
    }
  }

  function say(raw: string): void {
    taken += raw.length;
    const sentence = withoutMarks(raw);
    if (!/[\p{L}\p{N}]/u.test(sentence)) return;
    const made = begun
      .then(() => (failure || signal.aborted ? undefined : synthesise(sentence)))
      .catch((error: Error) => {
        failure = error;
        return undefined;
      });
    const itsTurn = played.then(() => made);
    begun = itsTurn;
    played = itsTurn.then(play);
  }

  const rest = () => withoutCode(written).slice(taken);
  return {
    write(delta: string): void {
      written += delta;
      for (let found = rest().match(SENTENCE); found; found = rest().match(SENTENCE)) say(found[0]);
    },
    /**
     * Speaks the rest of the text. Resolves when everything was played. If speaking has failed, the result is the
     * error.
     */
    async finish(): Promise<Error | undefined> {
      say(rest());
      await played;
      await waitUntil(playsUntil);
      return failure;
    },
  };
}
