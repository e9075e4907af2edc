import { isRecord } from "./records";

/** Widths of the vertical tab rail, in pixels. */
export const DEFAULT_RAIL_WIDTH = 200;
export const MIN_RAIL_WIDTH = 140;
export const MAX_RAIL_WIDTH = 480;

/** A window starts with this one pane, which can be split into more. */
export const ROOT_PANE_ID = "root";

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

export function clampRailWidth(width: unknown, paneMaximum?: number): number {
  if (!isFiniteNumber(width)) return DEFAULT_RAIL_WIDTH;
  const widest = isFiniteNumber(paneMaximum) ? Math.min(MAX_RAIL_WIDTH, paneMaximum) : MAX_RAIL_WIDTH;
  return Math.min(Math.max(widest, MIN_RAIL_WIDTH), Math.max(MIN_RAIL_WIDTH, Math.round(width)));
}

/** Older versions stored one width for the whole window. It's used until a pane has its own. */
export function normalizeRailWidthsByPane(stored: unknown, singleWidth?: unknown): Record<string, number> {
  const widths = Object.entries(isRecord(stored) ? stored : {})
    .filter(([, width]) => isFiniteNumber(width))
    .map(([pane, width]) => [pane, clampRailWidth(width)]);
  if (widths.length === 0 && isFiniteNumber(singleWidth))
    return { [ROOT_PANE_ID]: clampRailWidth(singleWidth) };
  return Object.fromEntries(widths);
}
