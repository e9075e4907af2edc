/** A text that isn't ready after this time isn't typed: the user is probably in another program by then. */
export const TYPING_LIMIT_MS = 30_000;

/**
 * Types dictated texts in the order in which they were spoken, even if a later one is transcribed first. Call the
 * returned function when the user has finished speaking. It reserves the text's place in the order, and returns another
 * function. Call this one with the text, or with "" if there is none. It returns whether the text came in time.
 */
export function createTypingOrder(type: (text: string, deadline: AbortSignal) => Promise<void>) {
  let last = Promise.resolve();
  return (): ((text: string) => boolean) => {
    const deadline = new AbortController();
    let give: (text: string) => void;
    const text = new Promise<string>((resolve) => {
      give = resolve;
    });
    const timer = setTimeout(() => {
      deadline.abort();
      give("");
    }, TYPING_LIMIT_MS).unref();
    last = last
      .then(async () => {
        if (await text) await type(await text, deadline.signal);
      })
      .catch(() => {})
      .finally(() => clearTimeout(timer));
    return (words) => {
      give(words);
      return !deadline.signal.aborted;
    };
  };
}
