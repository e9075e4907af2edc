/*
 * Checks that a signal from `withTimeLimit` still aborts after 100 ms if garbage is collected at
 * 20 ms.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, it } from "vitest";
import { withTimeLimit } from "./linkedAbort";

it("ends what takes too long, also when memory is freed meanwhile", async () => {
  setFlagsFromString("--expose-gc");
  // `gc` exists only in contexts created after the flag is set, hence the new one.
  const collectGarbage = runInNewContext("gc");
  const parent = new AbortController();
  const ended = new Promise((resolve) => {
    const signal = withTimeLimit(parent.signal, 100);
    signal.addEventListener("abort", () => resolve(signal.reason.name));
  });
  setTimeout(collectGarbage, 20);
  expect(await ended).toBe("TimeoutError");
});
