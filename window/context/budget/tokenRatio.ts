import { isPositive } from "../../../contract";

/** How the providers' own counts compare with the estimates, learnt while the window is open. */
let ratio = 1;
let hasSample = false;

export function recordTokenRatioSample(actual: number, estimated: number): number {
  if (!isPositive(actual) || !isPositive(estimated)) return ratio;
  const sample = Math.min(2.5, Math.max(0.75, actual / estimated));
  ratio = hasSample ? 0.6 * ratio + 0.4 * sample : sample;
  hasSample = true;
  return ratio;
}

export const getCalibratedTokenRatio = (): number => ratio;
