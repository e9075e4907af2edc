/*
 * Checks which tasks stay listed once more than 300 have been added, using a temporary folder for
 * their records.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { Windows } from "../../windows/windows";
import { openTasks } from "./tasks";

it("keeps the last 300 tasks, and older ones that still run", async () => {
  const folder = await mkdtemp(join(tmpdir(), "tasks-"));
  onTestFinished(() => rm(folder, { recursive: true, maxRetries: 10 }));
  const tasks = await openTasks(folder, new Windows());
  const ids = Array.from({ length: 302 }, (_, index) => `command-${index}`);
  // Index 0 is falsy, so only the first task is still running.
  const add = (id: string, index: number) =>
    tasks.add({ id, sessionId: "chat", status: index ? "completed" : "running", createdAt: index } as never, {
      stop: async () => {},
    });
  const kept = () => tasks.list().map(({ id }) => id);
  ids.slice(0, 300).forEach(add);
  expect(kept()).toEqual(ids.slice(0, 300));
  for (const id of ids.slice(300)) add(id, 300);
  // The last `add` looks at the two oldest of 302 tasks: `command-0` still runs and stays,
  // `command-1` goes, so 301 remain.
  expect(kept()).toEqual([ids[0], ...ids.slice(2)]);
  // Records are written in the background, so this waits before the folder is deleted.
  await tasks.saved();
});
