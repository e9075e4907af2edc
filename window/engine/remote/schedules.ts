/** Calls `work` for a key after each of the delays. A new schedule replaces the key's old one. */
export function createSchedules(work: (key: string) => void): (key: string, delays: number[]) => void {
  const timers = new Map<string, ReturnType<typeof setTimeout>[]>();
  return (key, delays) => {
    for (const timer of timers.get(key) ?? []) clearTimeout(timer);
    timers.set(
      key,
      delays.map((delay) => setTimeout(work, delay, key)),
    );
  };
}
