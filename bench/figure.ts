/** One measured value beside the most, or the least, that it may be. */
export interface Figure {
  what: string;
  value: number;
  limit: number;
  isLeast?: true;
  unit: "ms" | "MB" | "KB" | "%" | "";
}

export const median = (values: number[]): number =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)];

/** In milliseconds. */
export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The median of several runs, in milliseconds; each run gets its number. */
export async function medianTime(runs: number, run: (index: number) => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let index = 0; index < runs; index++) times.push(await timeOf(() => run(index)));
  return median(times);
}

export function print(title: string, figures: Figure[]): void {
  console.log(`\n${title}`);
  for (const { what, value, limit, isLeast, unit } of figures) {
    const isReached = isLeast ? value >= limit : value <= limit;
    console.log(
      `${isReached ? "  " : "! "}${value.toFixed(1).padStart(8)} ${unit}  of ${isLeast ? "at least " : ""}${Number(limit.toFixed(1))} ${unit}  ${what}`,
    );
    if (!isReached) process.exitCode = 1;
  }
}
