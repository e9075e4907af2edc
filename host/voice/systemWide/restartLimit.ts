/** Call the result at each death of something; it says no after three in a minute. */
export function createRestartLimit(): () => boolean {
  let deaths: number[] = [];
  return () => {
    deaths = [...deaths.filter((at) => Date.now() - at < 60_000), Date.now()];
    return deaths.length < 3;
  };
}
