import { toDisplayText } from "./toDisplayText";

export interface ChangeExplanationEntry {
  change: string;
  why?: string;
}

/** Cuts an explanation into its changes and their reasons. A text without markers is one change. */
export const parseChangeExplanations = (text: unknown): ChangeExplanationEntry[] =>
  toDisplayText(text)
    .split(/CHANGE:\s*/)
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map((piece) => {
      const [, change, why] = piece.match(/^([\s\S]*?)why the change:([\s\S]*)$/i) ?? [];
      return change === undefined ? { change: piece } : { change: change.trim(), why: why.trim() };
    });
