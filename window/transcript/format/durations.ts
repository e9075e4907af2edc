interface DurationOptions {
  rounding?: "floor" | "round";
  /** with "minutes", an hour and a half is "90m 0s" */
  largestUnit?: "hours" | "minutes";
  /** shows less than a second as "350ms" */
  showMilliseconds?: boolean;
}

/** "42s", "7m 5s" or "2h 3m". */
export function formatDuration(
  milliseconds: number,
  { rounding = "floor", largestUnit = "hours", showMilliseconds = false }: DurationOptions = {},
): string {
  const time = Math.max(0, milliseconds);
  if (showMilliseconds && time < 1000) return `${time}ms`;
  const seconds = Math[rounding](time / 1000);
  const minutes = Math.floor(seconds / 60);
  if (minutes >= 60 && largestUnit === "hours") return `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
  return minutes > 0 ? `${minutes}m ${seconds % 60}s` : `${seconds}s`;
}

/** A duration such as "350ms", "42s" or "90m 0s", or nothing if the number isn't valid. */
export const formatElapsed = (milliseconds: number | null | undefined): string | undefined =>
  typeof milliseconds === "number" && Number.isFinite(milliseconds) && milliseconds >= 0
    ? formatDuration(milliseconds, { rounding: "round", largestUnit: "minutes", showMilliseconds: true })
    : undefined;

/** A duration as on a clock, such as 04:05. A started second counts as a whole one. */
export function formatCountdown(milliseconds: number): string {
  const seconds = Math.ceil(Math.max(0, milliseconds) / 1000);
  const hours = Math.floor(seconds / 3600);
  const twoDigits = (value: number) => String(value).padStart(2, "0");
  const clock = `${twoDigits(Math.floor(seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
  return hours > 0 ? `${hours}:${clock}` : clock;
}
