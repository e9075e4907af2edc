/** How the providers' own counts compare with the estimates, learnt while the window is open. */
let ratio = 1;
let hasSample = false;

const isCount = (value: number): boolean => Number.isFinite(value) && value > 0;

export function recordTokenRatioSample(actual: number, estimated: number): number {
  if (!isCount(actual) || !isCount(estimated)) return ratio;
  const sample = Math.min(2.5, Math.max(0.75, actual / estimated));
  ratio = hasSample ? 0.6 * ratio + 0.4 * sample : sample;
  hasSample = true;
  return ratio;
}

export const getCalibratedTokenRatio = (): number => ratio;
