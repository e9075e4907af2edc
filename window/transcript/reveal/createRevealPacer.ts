export interface RevealOptions {
  /** otherwise all text is shown as it arrives */
  isAnimated: boolean;
  /** something after the text waits for it, so the reveal is faster */
  sprint: boolean;
  rateMultiplier: number;
  /** the text is complete, so its last word is too */
  isTextComplete: boolean;
}

interface RevealPacer {
  /** called when the text or an option has changed */
  update(text: string, options: RevealOptions): void;
  stop(): void;
}

/** words per second */
const SLOWEST = 8;
/** The longest time by which the shown text may lag behind the received text, in seconds. */
const LONGEST_LAG = 0.3;
const LONGEST_SPRINT_LAG = 0.2;
/** how much faster the reveal is than the model */
const LEAD = 1.15;
const SAMPLE_MS = 100;
const SMOOTHING = 0.3;
const SHOW_EVERY_MS = 33;
/** At most about this many characters are added in one step, so that drawing them fits into a frame. */
const MOST_AT_ONCE = 600;
const SETTLE_MS = 500;

const countWords = (text: string): number => text.match(/\S+/g)?.length ?? 0;

/** The sign of a list, a heading or a quote. Without the word after it, "Changes:\n-" would be drawn as a heading. */
const SIGN = /^\s*(?:[-*+>]|#{1,6}|\d{1,9}[.)])$/;

/** The end of the next word together with a sign before it, or nothing if no whole word is there yet. */
function nextWordEnd(text: string, from: number, isLastWhole: boolean): number | undefined {
  const word = /\s*\S+/y;
  word.lastIndex = from;
  let end: number | undefined;
  while (word.test(text)) {
    const start = end ?? from;
    end = word.lastIndex;
    if (!SIGN.test(text.slice(start, end))) return isLastWhole || end < text.length ? end : undefined;
  }
  return isLastWhole ? end : undefined;
}

/**
 * Shows a growing text word by word, about as fast as it arrives. `show` gets the length of the visible text,
 * and `noteDraining` whether more text is about to be shown.
 */
export function createRevealPacer(
  initialLength: number,
  show: (length: number) => void,
  noteDraining: (isDraining: boolean) => void,
): RevealPacer {
  let text = "";
  let options: RevealOptions;
  let cursor = initialLength;
  let shown = initialLength;
  let knownLength = initialLength;
  let credit = 0;
  let lastFrame: number | undefined;
  let lastShownAt = Number.NEGATIVE_INFINITY;
  let arrivedWords = 0;
  let sampledAt: number | undefined;
  /** the speed at which the text arrives, in words per second */
  let arrivalRate = 0;
  let revealRate: number | undefined;
  let isDraining = false;
  let frame = 0;
  let settling: ReturnType<typeof setTimeout> | undefined;

  const wordEnd = () => nextWordEnd(text, cursor, options.sprint || options.isTextComplete);

  function showUntil(length: number): void {
    cursor = length;
    if (shown === length) return;
    shown = length;
    show(length);
  }

  function setDraining(next: boolean): void {
    if (isDraining === next) return;
    isDraining = next;
    noteDraining(next);
  }

  function rest(): void {
    lastFrame = undefined;
    if (cursor < text.length) {
      if (options.sprint) showUntil(text.length);
      else settling = setTimeout(() => showUntil(text.length), SETTLE_MS);
    }
    setDraining(false);
  }

  function measureRates(time: number): number {
    if (sampledAt === undefined) {
      sampledAt = time;
      arrivedWords = 0;
    } else if (time - sampledAt >= SAMPLE_MS) {
      const rate = arrivedWords / ((time - sampledAt) / 1000);
      arrivalRate = arrivalRate === 0 ? rate : arrivalRate + SMOOTHING * (rate - arrivalRate);
      sampledAt = time;
      arrivedWords = 0;
    }
    const backlog = countWords(text.slice(cursor));
    const lag = options.sprint ? LONGEST_SPRINT_LAG : LONGEST_LAG;
    return Math.max(SLOWEST, backlog / lag, LEAD * arrivalRate) * options.rateMultiplier;
  }

  function step(time: number): void {
    const seconds = lastFrame === undefined ? 0 : (time - lastFrame) / 1000;
    lastFrame = time;
    revealRate ??= measureRates(time);
    credit += revealRate * seconds;
    let end = wordEnd();
    while (credit >= 1 && end !== undefined && cursor - shown < MOST_AT_ONCE) {
      cursor = end;
      credit -= 1;
      end = wordEnd();
    }
    if (end === undefined) credit = 0;
    if (cursor > shown && (end === undefined || time - lastShownAt >= SHOW_EVERY_MS)) {
      lastShownAt = time;
      showUntil(cursor);
    }
    if (end === undefined) rest();
    else frame = requestAnimationFrame(step);
  }

  function stop(): void {
    cancelAnimationFrame(frame);
    clearTimeout(settling);
  }

  return {
    update: (nextText, nextOptions) => {
      stop();
      if (nextText.length > knownLength) {
        const continuesWord = /\S/.test(nextText[knownLength - 1] ?? "") && /\S/.test(nextText[knownLength]);
        arrivedWords += countWords(nextText.slice(knownLength)) - (continuesWord ? 1 : 0);
      }
      text = nextText;
      options = nextOptions;
      knownLength = text.length;
      revealRate = undefined;
      if (cursor > text.length) {
        arrivedWords = 0;
        sampledAt = undefined;
        arrivalRate = 0;
      }
      if (!options.isAnimated || cursor > text.length) {
        cursor = text.length;
        lastFrame = undefined;
        setDraining(false);
        if (!options.isAnimated) return;
      }
      showUntil(cursor);
      if (wordEnd() === undefined) return rest();
      setDraining(true);
      frame = requestAnimationFrame(step);
    },
    stop: () => {
      stop();
      setDraining(false);
    },
  };
}
