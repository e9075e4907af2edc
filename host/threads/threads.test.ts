import { afterEach, expect, it } from "vitest";
import { createThreads } from "./threads";

const threads = createThreads(1);
afterEach(() => threads.close());

it("does work in another thread, in order, and goes on after a failure", async () => {
  const results = await Promise.allSettled([
    threads.run("countTokens", "one two three"),
    threads.run("countTokens", null as never),
    threads.run("countTokens", "<|endoftext|>"),
  ]);
  expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(results[0]).toMatchObject({ value: 3 });
});
