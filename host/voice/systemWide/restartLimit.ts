/** Returns a function that tells after a crash whether to restart: not after the third crash in a minute. */
export function createRestartLimit(): () => boolean {
  let deaths: number[] = [];
  return () => {
    deaths = [...deaths.filter((at) => Date.now() - at < 60_000), Date.now()];
    return deaths.length < 3;
  };
}
