/*
 * Turns the raw fields of a stored benchmark run into display text, and parses its JSON list
 * fields without throwing.
 */
import { type BenchmarkRun, PROMPT_FAILED } from "../../../contract";
import { buildProviderErrorNotice } from "../../context";
import { formatDate, formatDecimal } from "../../i18n";

export function readList(json: string): string[] {
  try {
    const list: unknown = JSON.parse(json);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/**
 * An empty name also falls back to the first eight characters of the uid.
 */
export const runName = ({ run_name, uid }: BenchmarkRun): string => run_name || uid.slice(0, 8);

export const startDate = ({ started_at }: BenchmarkRun): string =>
  started_at
    ? `${formatDate(started_at)} ${formatDate(started_at, { hour: "2-digit", minute: "2-digit" })}`
    : "";

/**
 * The provider's error follows the PROMPT_FAILED prefix, so the prefix is cut off first.
 */
export const reasonText = (reason: string): string =>
  reason.startsWith(PROMPT_FAILED) ? buildProviderErrorNotice(reason.slice(PROMPT_FAILED.length)) : reason;

export const dollars = (amount: number): string => `$${formatDecimal(amount, 4)}`;
export const seconds = (time: number): string => `${Math.round(time)}s`;
