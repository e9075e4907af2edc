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

export function startDate({ started_at }: BenchmarkRun): string {
  if (!started_at) return "";
  const date = new Date(started_at);
  return `${date.toLocaleDateString()} ${date.toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" })}`;
}

export const dollars = (amount: number): string => `$${amount.toFixed(4)}`;
export const seconds = (time: number): string => `${Math.round(time)}s`;
