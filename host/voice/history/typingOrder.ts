/** After this time a text isn't typed any more, since the user is probably in another program. */
export const TYPING_LIMIT_MS = 30_000;

/**
 * Types dictated texts in the order in which they were spoken. Each call reserves a place, and returns the function
 * that fills it, with "" for no text.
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
