/** Runs the writes of each key one after another. A failed write doesn't prevent the next one. */
export function createWriteChains() {
  const tails = new Map<string, Promise<void>>();

  function run<T>(key: string, task: () => Promise<T>): Promise<T> {
    const outcome = (tails.get(key) ?? Promise.resolve()).then(task);
    const tail = outcome.then(
      () => forget(),
      () => forget(),
    );
    const forget = () => {
      if (tails.get(key) === tail) tails.delete(key);
    };
    tails.set(key, tail);
    return outcome;
  }

  /** the last write of each matching key; these promises never reject */
  const pending = (isWanted: (key: string) => boolean): Promise<void>[] =>
    [...tails].flatMap(([key, tail]) => (isWanted(key) ? tail : []));

  return { run, pending };
}

export type WriteChains = ReturnType<typeof createWriteChains>;
