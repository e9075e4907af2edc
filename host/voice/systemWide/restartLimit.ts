/** Makes a check to call at each crash. It allows no restart after the third in a minute. */
export function createRestartLimit(): () => boolean {
  let deaths: number[] = [];
  return () => {
    deaths = [...deaths.filter((at) => Date.now() - at < 60_000), Date.now()];
    return deaths.length < 3;
  };
}
