/*
 * Checks the pools of `createThreads` with real threads and processes: order, recovery after a
 * failure, sharing of loaded libraries, the memory limit and the separation of slow from quick
 * work.
 */
import { execFileSync } from "node:child_process";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { codeMapTasks } from "../codeMap/threadTasks";
import { fileTasks } from "../files/threadTasks";
import { skillTasks } from "../skills/threadTasks";
import { startTaskProcess } from "./startWorker";
import { createThreads } from "./threads";

const threads = createThreads(1);
// A closed pool starts new threads on the next `run`, so the tests can share this one.
afterEach(() => threads.close());

it("does work in another thread, in order, and goes on after a failure", async () => {
  // There is a single thread, so the third count shows that the pool still works after the second
  // was rejected.
  const results = await Promise.allSettled([
    threads.run(fileTasks.countTokens, "one two three"),
    threads.run(fileTasks.countTokens, null as never),
    threads.run(fileTasks.countTokens, "<|endoftext|>"),
  ]);
  expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(results[0]).toMatchObject({ value: 3 });
});

it("loads the tokenizer in one thread only, and lets other work pass the counts that wait", async () => {
  const several = createThreads(4);
  const started = vi.fn();
  process.on("worker", started);
  onTestFinished(async () => {
    process.off("worker", started);
    await several.close();
  });
  const counts = ["a", "a b", "a b c"].map((text) => several.run(fileTasks.countTokens, text));
  expect(await Promise.all([...counts, several.run(skillTasks.readSkills, [])])).toEqual([1, 2, 3, []]);
  // The three counts take turns in one thread and `readSkills` gets another, although four were
  // allowed.
  expect(started).toHaveBeenCalledTimes(2);
});

it("keeps apart what several threads write into one folder", async () => {
  const folder = await mkdtemp(join(tmpdir(), "threads-"));
  const several = createThreads(4);
  // Closing comes first, so that no thread still writes into the folder while it is removed.
  onTestFinished(async () => {
    await several.close();
    await rm(folder, { recursive: true });
  });
  const batches = Array.from({ length: 400 }, () =>
    several.run(codeMapTasks.readSources, folder, folder, []),
  );
  await Promise.all(batches);
  // Each call leaves one entry. If two threads chose the same name, there would be fewer than 400.
  expect(await readdir(folder)).toHaveLength(batches.length);
});

it("reads documents in a process that ends when it takes too much memory", async () => {
  expect(await threads.run(fileTasks.readDocument, Buffer.from("Hello"), "txt")).toMatchObject({
    text: "Hello",
  });
  // Node itself needs far more than 1024 bytes, so the process exits without being given a task.
  const greedy = startTaskProcess(1024);
  await new Promise<void>((resolve) => greedy.on("exit", resolve));
});

it.skipIf(process.platform === "win32")("lets no short document wait for long ones", async () => {
  const folder = await mkdtemp(join(tmpdir(), "threads-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  // A pipe into which nobody writes, so reading it never ends.
  const endless = join(folder, "endless");
  execFileSync("mkfifo", [endless]);
  // Three exceed the two processes for slow tasks, so one even has to wait. They are rejected when
  // `afterEach` closes the pool, hence the empty `catch`.
  for (let nth = 0; nth < 3; nth++) threads.run(fileTasks.renderPdfPages, endless).catch(() => {});
  // Five bytes are far below `LARGE_BYTES`, so this goes to the quick processes.
  expect(await threads.run(fileTasks.readDocument, Buffer.from("Hello"), "txt")).toMatchObject({
    text: "Hello",
  });
});
