/** A text that isn't ready after this time isn't typed any more, since the user is probably in another program. */
export const TYPING_LIMIT_MS = 30_000;

/**
 * Types dictated texts in the order in which they were spoken, even if a later one is transcribed first. Each time the
 * user has spoken, the returned function reserves the next place in this order. It returns another function, which must
 * be called with the text, or with "" if there is none.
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
