import { DEFAULT_COVER_FRACTION, MAX_COVER_FRACTION } from "../../budget/intraTurnCut";
import type { PromptPressure } from "../types";

/** Above this share of the context window, a fuller window means that the summary covers more. */
const TRIGGER = 0.8;
const SLOPE = 2;

export function chooseCoverFraction({ lastRoundPromptTokens, usableWindow }: PromptPressure): number {
  if (!lastRoundPromptTokens || !usableWindow || usableWindow <= 0) return DEFAULT_COVER_FRACTION;
  const overage = Math.max(0, lastRoundPromptTokens - TRIGGER * usableWindow) / usableWindow;
  return Math.min(MAX_COVER_FRACTION, DEFAULT_COVER_FRACTION + SLOPE * overage);
}
