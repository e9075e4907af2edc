import { toDisplayText } from "./toDisplayText";

export interface ChangeExplanationEntry {
  change: string;
  why?: string;
}

/** Splits an explanation into changes with their reasons. A text without markers counts as one change. */
export const parseChangeExplanations = (text: unknown): ChangeExplanationEntry[] =>
  toDisplayText(text)
    .split(/CHANGE:\s*/)
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map((piece) => {
      const [, change, why] = piece.match(/^([\s\S]*?)why the change:([\s\S]*)$/i) ?? [];
      return change === undefined ? { change: piece } : { change: change.trim(), why: why.trim() };
    });
