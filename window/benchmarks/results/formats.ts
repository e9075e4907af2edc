import type { BenchmarkRun } from "../../../contract";

export function readList(json: string): string[] {
  try {
    const list: unknown = JSON.parse(json);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

export const runName = ({ run_name, uid }: BenchmarkRun): string => run_name || uid.slice(0, 8);

// Made once: a working run draws its date at every event, and making a format takes milliseconds.
const DATE = new Intl.DateTimeFormat();
const TIME = new Intl.DateTimeFormat([], { hour: "2-digit", minute: "2-digit" });

export const startDate = ({ started_at }: BenchmarkRun): string =>
  started_at ? `${DATE.format(started_at)} ${TIME.format(started_at)}` : "";

export const dollars = (amount: number): string => `$${amount.toFixed(4)}`;
export const seconds = (time: number): string => `${Math.round(time)}s`;
