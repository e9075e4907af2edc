import { attention } from "micromark-core-commonmark";

/** Between these characters, a single star belongs to a formula, a word or a path: "(5*3)*(6*2)", "COUNT(*)", "src/*.ts". */
const SIGN = /^(?:[\p{L}\p{N})\]}][\p{L}\p{N}([{]|[/\\,{(][/.)])$/u;
/** Between these, two stars are a power, and don't begin a bold text: "x**2", "2**n". */
const POWER = /^(?:\p{N}[\p{L}\p{N}(]|[\p{L}\p{N})\]}]\p{N})$/u;
/** Emojis, and scripts that don't part words by blanks. Next to them, a bold text may begin or end at any sign. */
const UNPARTED =
  /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Hang}\p{scx=Thai}\p{scx=Laoo}\p{scx=Khmr}\p{scx=Mymr}\uff00-\uffef\ud800-\udfff]/u;

const tokenize: typeof attention.tokenize = function (effects, ok, nok) {
  const { previous, events } = this;
  const decide: typeof ok = (next) => {
    // The parser has negative codes for the ends of lines.
    const sides = [previous, next].map((code) => String.fromCharCode(Math.max(code ?? 0, 0))).join("");
    if (/[\s\0]/.test(sides)) return ok(next);
    const [, stars] = events[events.length - 1];
    const isSingle = stars.end.offset - stars.start.offset === 1;
    if (UNPARTED.test(sides)) stars._open = stars._close = true;
    else if (sides === "//" || (isSingle && SIGN.test(sides))) stars._open = stars._close = false;
    else if (POWER.test(sides)) stars._open = false;
    return ok(next);
  };
  return attention.tokenize.call(this, effects, decide, nok);
};

const STAR = 42;

/** Tells by the characters on both sides of stars whether they begin or end an emphasis, or are text. */
export const readStars = { text: { [STAR]: { ...attention, tokenize } } };
