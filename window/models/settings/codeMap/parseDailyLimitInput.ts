import { roundUsdLimit } from "../../../../contract";

export type DailyLimitInput = { kind: "empty" | "invalid" } | { kind: "amount"; amount: number };

/** Accepts a comma or a point before the cents, but no thousands separators. */
export function parseDailyLimitInput(text: string): DailyLimitInput {
  const typed = text.trim();
  if (!typed) return { kind: "empty" };
  if (!/^(\d+[.,]?\d*|[.,]\d+)$/.test(typed)) return { kind: "invalid" };
  return { kind: "amount", amount: roundUsdLimit(Number(typed.replace(",", "."))) };
}
