/** Resolves to true if the work ends within this time, even with an error. */
export function endsInTime(work: Promise<unknown>, ms: number): Promise<boolean> {
  return new Promise((resolve) => {
    // If the program was busy meanwhile, the work's end may not have been noticed yet. `setImmediate` comes after that.
    const timer = setTimeout(() => setImmediate(resolve, false), ms);
    const ended = () => {
      clearTimeout(timer);
      resolve(true);
    };
    work.then(ended, ended);
  });
}
