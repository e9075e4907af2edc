import { roundUsdLimit } from "../../../../contract";

export type DailyLimitInput = { kind: "empty" | "invalid" } | { kind: "amount"; amount: number };

/** Takes a comma as well as a point before the cents, and nothing that groups digits. */
export function parseDailyLimitInput(text: string): DailyLimitInput {
  const typed = text.trim();
  if (!typed) return { kind: "empty" };
  if (!/^(\d+[.,]?\d*|[.,]\d+)$/.test(typed)) return { kind: "invalid" };
  return { kind: "amount", amount: roundUsdLimit(Number(typed.replace(",", "."))) };
}
