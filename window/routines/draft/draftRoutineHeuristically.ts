/*
 * Makes a routine draft from typed text with simple patterns: the name from the first words, the
 * description from the first sentence, the trigger from words about time.
 */
import { type TriggerRow, DEFAULT_TRIGGER_TIME as time } from "../../../contract";
import { i18n } from "../../i18n";

export interface Draft {
  name: string;
  description: string | null;
  instructions: string;
  triggers: [TriggerRow];
}

export const LONGEST_NAME = 80;

/**
 * The first match wins. "every weekday" also matches the weekly pattern, so weekdays must come
 * before it.
 */
const CADENCES: [RegExp, TriggerRow][] = [
  [/\bevery hour|hourly\b/i, { kind: "hourly", params: { minute: 0 } }],
  [/\bweekday|mon(?:day)?[- ]fri/i, { kind: "weekdays", params: { time } }],
  [/\bweekly|every (?:week|mon|tue|wed|thu|fri|sat|sun)/i, { kind: "weekly", params: { time, weekday: 1 } }],
  [/\bevening|night\b/i, { kind: "daily", params: { time: "18:00" } }],
];

/** Drafts a routine from a sentence without a model. */
export function draftRoutineHeuristically(typed: string): Draft {
  const text = typed.trim();
  const words = text
    .split(/[,.;\n]/)[0]
    .trim()
    .split(/\s+/)
    .slice(0, 6)
    .join(" ");
  // `words` is a string, so words[0] is its first letter. Empty text gets the translated default
  // title.
  const name = (words ? words[0].toUpperCase() + words.slice(1) : i18n.t("routines:editor.newTitle")).slice(
    0,
    LONGEST_NAME,
  );
  // The lookbehind keeps the punctuation mark with the sentence.
  const [sentence] = text.replace(/\s+/g, " ").split(/(?<=[.!?]) /);
  const isTelling =
    sentence.length >= 12 && sentence.length <= 140 && sentence.toLowerCase() !== name.toLowerCase();
  return {
    name,
    description: isTelling ? sentence : null,
    instructions: text,
    triggers: [CADENCES.find(([pattern]) => pattern.test(text))?.[1] ?? { kind: "daily", params: { time } }],
  };
}
