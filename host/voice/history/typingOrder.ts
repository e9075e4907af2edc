/** After this long the user is probably in another program, so the text isn't typed any more. */
export const TYPING_LIMIT_MS = 30_000;

/**
 * Has texts typed in the order in which the shortcut was held, whichever is transcribed first. Call the result when a
 * hold ends. It returns a function for that hold's text, or for none, which tells whether the text came in time.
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
