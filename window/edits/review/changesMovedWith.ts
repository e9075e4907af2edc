import { type DiffPart, diffSteps } from "../../../contract/diffParts";
import { hasWord, isProse, sentencesOf } from "../../../contract/sentences";

/** A row or sentence, or the whole text of a change that only adds or only removes. */
interface Piece {
  /** by which it's found; the first one is the whole piece */
  keys: Set<string>;
  /** undefined if it's unchanged */
  change?: number;
  isAdded?: boolean;
}

/** What only leads to the text below it, such as "## Usage", "```bash" or "Example:", can be added without having been moved. */
const LEADS_ON = /^\s*(#|```)|:\s*$/;

/** How much unchanged text is looked at, in characters. It shows which words many rows of a table have in common. */
const LOOKED_AT = 50_000;

/** A word that is in more pieces says too little for the time that comparing them takes. */
const MOST_HAVING = 300;

/** Japanese and Chinese have no spaces, so each of their letters counts as a word. */
const WORDS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]|[^\P{L}\p{Lo}]+|\p{L}+|\p{N}+/gu;

/** Besides the whole piece, these are the beginnings of its words, which mostly stay when somebody corrects it. */
function keysOf(text: string): Set<string> {
  const words = text.toLowerCase().match(WORDS) ?? [];
  return new Set([words.join(" "), ...words.map((word) => (word > "9" ? word.slice(0, 3) : word))]);
}

function piecesOf(name: string, parts: readonly DiffPart[]): Piece[] {
  const steps = diffSteps(parts);
  const split = (text: string) =>
    isProse(name) ? sentencesOf(text).filter((piece) => hasWord(piece) && !LEADS_ON.test(piece)) : [];
  return steps.flatMap((step): Piece[] => {
    if (step.kind === "unchanged")
      return split(step.part.value.slice(0, LOOKED_AT / steps.length)).map((text) => ({
        keys: keysOf(text),
      }));
    const { index: change, removed, added } = step;
    return [removed, added].flatMap((part) => {
      const { value = "" } = part ?? {};
      const isWhole = !(removed && added) && hasWord(value);
      const found = [...(isWhole ? [new Set([value.trim()])] : []), ...split(value).map(keysOf)];
      return found.map((keys) => ({ keys, change, isAdded: part === added }));
    });
  });
}

/** Whether most words of one piece are in the other. The whole piece isn't, or it would have been found by that. */
const areAlike = (one: Piece, other: Piece): boolean =>
  2 * [...one.keys].filter((key) => other.keys.has(key)).length >= Math.max(one.keys.size, other.keys.size);

/**
 * Returns a function that finds what a removed piece has become, or what an added one was: the piece that is most like it, or
 * none if several are. Rare words count more, since the rows of a table can have many in common.
 */
function searchIn(pieces: Piece[]): (piece: Piece) => Piece | undefined {
  const having = new Map<string, number[]>();
  for (const [place, { keys }] of pieces.entries())
    for (const key of keys) {
      const places = having.get(key);
      if (places) places.push(place);
      else having.set(key, [place]);
    }
  const likeness = new Float64Array(pieces.length);
  return (piece) => {
    const [whole] = piece.keys;
    likeness.fill(0);
    let most = 0;
    let found: Piece | undefined;
    for (const key of piece.keys) {
      const places = having.get(key) ?? [];
      if (places.length > MOST_HAVING) continue;
      for (const place of places) {
        if (pieces[place].isAdded === piece.isAdded) continue;
        likeness[place] += 1 / places.length;
        if (likeness[place] < most) continue;
        found = likeness[place] > most ? pieces[place] : undefined;
        most = likeness[place];
      }
      if (found && key === whole) return found;
    }
    return found && areAlike(piece, found) ? found : undefined;
  };
}

/**
 * Returns the numbers of this change and of all that add a row or sentence which it removes, or the reverse, also if that was
 * corrected meanwhile. In code, where many lines are alike, only whole changes are found that were left as they were.
 */
export function changesMovedWith(index: number, name: string, parts: readonly DiffPart[]): number[] {
  const pieces = piecesOf(name, parts);
  const find = searchIn(pieces);
  const moved = new Set([index]);
  // This also goes through the changes that are added meanwhile.
  for (const change of moved)
    for (const piece of pieces) {
      const other = piece.change === change ? find(piece) : undefined;
      if (other?.change === undefined || moved.has(other.change)) continue;
      if (find(other) === piece) moved.add(other.change);
    }
  return [...moved];
}
