import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { O200K_TOKEN_SPLIT_REGEX as WORDS } from "gpt-tokenizer/encodingParams/constants";

/** In bytes. A longer word is counted in parts, since a word of twice the length takes four times as long. */
const LONGEST_WORD = 256;
/** The size of the hash table of tokens: a power of two, well above their number. */
const SLOTS = 2 ** 19;

/**
 * The vocabulary, which lists all tokens that the model knows. A token is a common word or a part of a word. `bytes`
 * contains all tokens one after another, `starts` tells where each of them begins, and `slots` is a hash table to find
 * them. If the tokens were strings, they would take four times as long to load and 30 MB more memory.
 */
const { bytes, starts, slots } = readVocabulary();

function readVocabulary() {
  const file = createRequire(import.meta.url).resolve("gpt-tokenizer/data/o200k_base.tiktoken");
  // Each line has a token in base 64 and its rank. The rank is also the number of the line.
  const lines = readFileSync(file, "latin1");
  const bytes = Buffer.alloc(lines.length / 2);
  const starts = new Uint32Array(SLOTS);
  const slots = new Int32Array(SLOTS).fill(-1);
  let rank = 0;
  for (let at = 0; at < lines.length; at = lines.indexOf("\n", at) + 1 || lines.length) {
    const start = starts[rank];
    const end = start + bytes.write(lines.slice(at, lines.indexOf(" ", at)), start, "base64");
    let slot = slotOf(bytes, start, end);
    while (slots[slot] >= 0) slot = (slot + 1) % SLOTS;
    slots[slot] = rank;
    starts[++rank] = end;
  }
  return { bytes, starts, slots };
}

/** The slot of the hash table where the search for a token begins. */
function slotOf(text: Uint8Array, from: number, to: number): number {
  let hash = 0;
  for (let at = from; at < to; at++) hash = Math.imul(hash ^ text[at], 0x9e3779b1) ^ (hash >>> 15);
  return (hash ^ (hash >>> 13)) & (SLOTS - 1);
}

/**
 * Returns a token's rank, which is its number in the vocabulary. The commonest tokens have the lowest ranks. If the
 * bytes are no token, this returns Infinity.
 */
function rankOf(text: Uint8Array, from: number, to: number): number {
  for (let slot = slotOf(text, from, to); slots[slot] >= 0; slot = (slot + 1) % SLOTS) {
    const start = starts[slots[slot]];
    if (starts[slots[slot] + 1] - start !== to - from) continue;
    let same = from;
    while (same < to && text[same] === bytes[start + same - from]) same++;
    if (same === to) return slots[slot];
  }
  return Infinity;
}

/**
 * Counts the tokens of a word. It starts with single bytes, and joins two neighbouring parts again and again: always
 * the two that form the commonest token. The parts that are left in the end are the word's tokens.
 */
function countWord(text: Uint8Array, from: number, to: number): number {
  if (rankOf(text, from, to) < Infinity) return 1;
  const cuts = Array.from({ length: to - from + 1 }, (_, index) => from + index);
  const rankAt = (index: number) =>
    index + 2 < cuts.length ? rankOf(text, cuts[index], cuts[index + 2]) : Infinity;
  const ranks = cuts.map((_, index) => rankAt(index));
  for (;;) {
    let best = 0;
    for (let index = 1; index < ranks.length; index++) if (ranks[index] < ranks[best]) best = index;
    if (ranks[best] === Infinity) return cuts.length - 1;
    cuts.splice(best + 1, 1);
    ranks.splice(best + 1, 1);
    ranks[best] = rankAt(best);
    if (best > 0) ranks[best - 1] = rankAt(best - 1);
  }
}

/** How many tokens a text has for GPT-4o. Other models differ a little. */
export function countTokens(text: string): number {
  const encoded = Buffer.from(text);
  let count = 0;
  let at = 0;
  for (const word of text.match(WORDS) ?? []) {
    const end = at + Buffer.byteLength(word);
    while (at < end) {
      const next = Math.min(at + LONGEST_WORD, end);
      count += countWord(encoded, at, next);
      at = next;
    }
  }
  return count;
}
