/*
 * Writes money, token counts and bytes as short texts with fixed units, and leaves the decimals to
 * `formatDecimal`.
 */
import { formatDecimal } from "../../i18n";

/** Dollars with four decimals. With "adaptive", amounts from one cent on have two. */
export const formatCost = (
  amount: number,
  { decimals = "fixed" }: { decimals?: "fixed" | "adaptive" } = {},
): string => `$${formatDecimal(amount, decimals === "adaptive" && amount >= 0.01 ? 2 : 4)}`;

export function formatSubagentTokens(count: number): string {
  if (count < 1000) return `${count} tok`;
  const thousands = count / 1000;
  // Cuts off instead of rounding, so 1999 gives "1.9k"; from 10,000 on there's no decimal, and
  // 10,999 gives "10k".
  return `${thousands < 10 ? formatDecimal(Math.floor(thousands * 10) / 10, 1) : Math.floor(thousands)}k tok`;
}

export const formatByteSize = (bytes: number): string =>
  bytes > 1_048_576 ? `${formatDecimal(bytes / 1_048_576, 1)} MB` : `${formatDecimal(bytes / 1024, 1)} KB`;
