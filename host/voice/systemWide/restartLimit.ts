/**
 * Call the returned function whenever a process has crashed. It returns true if the process should be started again,
 * and false at the third crash within a minute.
 */
export function createRestartLimit(): () => boolean {
  let deaths: number[] = [];
  return () => {
    deaths = [...deaths.filter((at) => Date.now() - at < 60_000), Date.now()];
    return deaths.length < 3;
  };
}
