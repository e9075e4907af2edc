/*
 * Makes a message port carry function calls both ways. A call goes out as a numbered word with a
 * name; the other side runs that function of its `own` object and answers under the same number,
 * which settles the promise kept in `waiting`.
 */
import type { MessagePort } from "node:worker_threads";

/** The functions of another thread as this thread calls them: each returns a promise. */
export type Distant<Side> = {
  [Name in keyof Side]: Side[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

type Word = { id: number } & ({ name: string; args: unknown[] } | { result: unknown } | { error: string });

/** Lets two threads call each other's functions over a port. When the port closes, unanswered calls fail. */
export function talk<Other>(port: MessagePort, own: object): Distant<Other> {
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
  const closed = () => new Error("The connection is closed.");
  let lastId = 0;
  let isClosed = false;

  port.on("message", async (word: Word) => {
    const { id } = word;
    // Both sides count from 1, so numbers overlap; only `name` tells a call from an answer.
    if ("name" in word) {
      try {
        // Posting stays inside the `try`, since a result that can't be cloned throws here and then
        // reaches the caller as an error.
        port.postMessage({ id, result: await Reflect.get(own, word.name)(...word.args) });
      } catch (error) {
        port.postMessage({ id, error: error instanceof Error ? error.message : String(error) });
      }
      return;
    }
    if ("error" in word) waiting.get(id)?.reject(new Error(word.error));
    else waiting.get(id)?.resolve(word.result);
    waiting.delete(id);
  });
  port.once("close", () => {
    isClosed = true;
    for (const { reject } of waiting.values()) reject(closed());
  });

  const call = (name: string, args: unknown[]) =>
    new Promise((resolve, reject) => {
      // A closed port drops messages silently, so without this the promise would never settle.
      if (isClosed) throw closed();
      port.postMessage({ id: ++lastId, name, args });
      waiting.set(lastId, { resolve, reject });
    });
  return new Proxy({} as Distant<Other>, {
    get:
      (_, name: string) =>
      (...args: unknown[]) =>
        call(name, args),
  });
}
