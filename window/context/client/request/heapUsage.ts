/*
 * Writes warnings about the JavaScript heap to the log, if the browser offers the figures. Module
 * variables remember the last line, the highest step and whether the hint was given, so the limits
 * on logging hold for all callers together.
 */
import { LogCategory, logger } from "../../../core";

interface HeapStatistics {
  usedJSHeapSize: number;
  totalJSHeapSize: number;
  jsHeapSizeLimit: number;
}

const MEGABYTE = 1_048_576;
const STEP_MB = 128;
const LEAK_HINT_PERCENT = 70;
const NEARLY_FULL_PERCENT = 85;
const PAUSE_MS = 30_000;

let lastLineAt = Number.NEGATIVE_INFINITY;
let highestStep = 0;
let hasHinted = false;

/** Logs the window's memory use when it has grown, when it's nearly full, and from time to time. */
export function logHeapUsage(promptTokens: number): void {
  const { memory } = performance as Performance & { memory?: HeapStatistics };
  if (!memory?.jsHeapSizeLimit) return;
  const [used, total, limit] = [memory.usedJSHeapSize, memory.totalJSHeapSize, memory.jsHeapSizeLimit].map(
    (bytes) => bytes / MEGABYTE,
  );
  // Measures the allocated heap, not the used part: 1536 of 2048 MB are 75 %, enough for the hint.
  const percent = (total / limit) * 100;
  const sizes = `total=${total.toFixed(1)}MB limit=${limit.toFixed(1)}MB`;
  const write = (text: string) => logger.warn(LogCategory.RENDERER, `[heap] ${text}`);
  if (percent >= LEAK_HINT_PERCENT && !hasHinted) {
    hasHinted = true;
    write(`leak-hint pct=${percent.toFixed(1)}% ${sizes}`);
  }
  // Entering a higher step logs a line without waiting for the pause: 300 MB is step 2, 384 MB is
  // step 3.
  const step = Math.floor(total / STEP_MB);
  const isHighest = step > highestStep;
  highestStep = Math.max(step, highestStep);
  if (!isHighest && percent < NEARLY_FULL_PERCENT && Date.now() - lastLineAt < PAUSE_MS) return;
  lastLineAt = Date.now();
  write(
    `round used=${used.toFixed(1)}MB ${sizes} pct=${percent.toFixed(1)}%${isHighest ? " high-water" : ""} promptTokens=${promptTokens}`,
  );
}
