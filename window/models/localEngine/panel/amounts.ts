/*
 * Turns byte counts, rates and durations into short texts and works out missing disk space. The
 * amounts pass through `positive`, so undefined, NaN, infinite and negative values are written as
 * 0.
 */
import { type LocalModelCandidate, spaceNeededFor } from "../../../../contract";

const KB = 1024;
const MB = KB ** 2;
const GB = KB ** 3;
const TB = KB ** 4;

export const isNumber = (value: unknown): value is number => Number.isFinite(value);
const positive = (value: number | undefined): number => (isNumber(value) && value > 0 ? value : 0);
/**
 * Returns a number, so a whole value has no decimal: 1 MB, not 1.0 MB.
 */
const inTenths = (value: number): number => Math.round(10 * value) / 10;

export function formatByteSize(value: number | undefined): string {
  const bytes = positive(value);
  if (bytes < KB) return `${Math.round(bytes)} B`;
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  if (bytes < GB) return `${inTenths(bytes / MB)} MB`;
  return bytes < TB ? `${inTenths(bytes / GB)} GB` : `${(bytes / TB).toFixed(2)} TB`;
}

/**
 * Starts at KB, so 500 bytes per second become "0 KB/s".
 */
export function formatByteRate(value: number | undefined): string {
  const rate = positive(value);
  if (rate < MB) return `${Math.round(rate / KB)} KB/s`;
  return rate < GB ? `${inTenths(rate / MB)} MB/s` : `${(rate / GB).toFixed(2)} GB/s`;
}

export function formatPrewarmDuration(value: number): string {
  const ms = positive(value);
  if (ms < 1000) return `${Math.round(ms)} ms`;
  if (ms < 60_000) return `${(ms / 1000).toFixed(1)} s`;
  // Rounding before the split prevents "1m 60s": 119,800 ms become 120 seconds, hence "2m 00s".
  const seconds = Math.round(ms / 1000);
  return `${Math.floor(seconds / 60)}m ${String(seconds % 60).padStart(2, "0")}s`;
}

/** How much free disk space is missing for a model; 0 if the free space is unknown. */
export function shortfallOf(
  candidate: LocalModelCandidate | undefined,
  freeBytes: number | undefined,
): number {
  // Files already present need no more space: 8 GB in total with 1 GB present leave 7 GB missing.
  const missing = positive(candidate?.totalBytes) - positive(candidate?.alreadyPresentBytes);
  return isNumber(freeBytes) && missing > 0 ? Math.max(0, spaceNeededFor(missing) - freeBytes) : 0;
}

/**
 * Empty strings are dropped too, so callers can pass `condition && text` directly.
 */
export const inLine = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(" · ");
