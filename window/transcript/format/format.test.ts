/*
 * Checks the texts for costs, sizes, token counts and durations in one table, mainly at values
 * where a unit or the rounding changes. The formatters run while the table is built, so one that
 * throws stops the whole file and not just its row.
 */
import { expect, it } from "vitest";
import { formatByteSize, formatCost, formatSubagentTokens } from "./amounts";
import { formatCountdown, formatDuration, formatElapsed } from "./durations";

/**
 * 3600 + 120 + 3 seconds, in milliseconds, so hours, minutes and seconds all differ.
 */
const HOUR = 3_723_000;

it.each([
  [formatDuration(59_999), "59s"],
  [formatDuration(59_999, { rounding: "round" }), "1m 0s"],
  [formatDuration(HOUR), "1h 2m"],
  [formatDuration(HOUR, { largestUnit: "minutes" }), "62m 3s"],
  [formatDuration(-5), "0s"],
  [formatElapsed(850), "850ms"],
  [formatElapsed(1500), "2s"],
  [formatElapsed(Number.NaN), undefined],
  [formatCountdown(65_000), "01:05"],
  [formatCountdown(500), "00:01"],
  [formatCountdown(3_600_000), "1:00:00"],
  [formatCountdown(-1), "00:00"],
  [formatSubagentTokens(999), "999 tok"],
  [formatSubagentTokens(1999), "1.9k tok"],
  [formatSubagentTokens(10_999), "10k tok"],
  [formatSubagentTokens(1_234_567), "1234k tok"],
  [formatCost(0.005), "$0.0050"],
  [formatCost(0.1234, { decimals: "adaptive" }), "$0.12"],
  [formatByteSize(1_048_576), "1024.0 KB"],
  [formatByteSize(1_048_577), "1.0 MB"],
  [formatByteSize(512), "0.5 KB"],
])("writes %s", (text, expected) => expect(text).toBe(expected));
