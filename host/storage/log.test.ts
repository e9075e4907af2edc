/*
 * The tests write through a real log into a temporary folder made for each of them, then read it
 * back with `recent`, which itself waits for pending writes.
 */
import { mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { openLog } from "./log";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "log-"));
});
afterEach(() => rm(folder, { recursive: true, maxRetries: 10 }));

it("keeps API keys and the window's address out, wherever they stand in a message", async () => {
  // "no" has fewer than the eight characters from which a text counts as a key, so it must stay
  // readable.
  const log = openLog(join(folder, "logs/a.log"), () => ["sk-secret-1", "no"]);
  log.warn("CHAT", "sent {} to {}", { apiKey: "sk-secret-1", note: "no" }, "sk-secret-1");
  log.error("CHAT", "failed: {}", new Error("401 for sk-secret-1"));
  log.hide("http://127.0.0.1:1/only-you-know/");
  log.error("APP", "Uncaught: {}", "at f (http://127.0.0.1:1/only-you-know/main.js:1:2)");
  const text = await log.recent(100);
  expect(text).toMatch(
    /^\[[\dT:.-]+Z\] \[CHAT\] \[WARN\] sent \{"apiKey":"\[API key\]","note":"no"\} to \[API key\]$/m,
  );
  expect(text).toContain("[CHAT] [ERROR] failed: Error: 401 for [API key]");
  expect(text).toContain("at f (http://127.0.0.1:1/[secret]/main.js:1:2)");
  expect(text).not.toMatch(/sk-secret|only-you/);
});

it("answers the last lines in order, also when it has just begun a new file", async () => {
  const path = join(folder, "a.log");
  const log = openLog(path, () => []);
  // These calls gather into one write of about 2.5 MB. The size is checked only before a write, so
  // the file passes its 2 MiB limit here and is renamed by the next one.
  for (let line = 0; line < 250; line++) log.info("MAIN", `${line} ${"x".repeat(10_000)}`);
  await log.settled();
  log.info("MAIN", "last but one");
  await log.settled();
  log.info("MAIN", "last");
  // Splitting at "] " cuts off time, category and level, which leaves the message at index 3.
  expect((await log.recent(3)).split("\n").map((line) => line.split("] ")[3].slice(0, 12))).toEqual([
    "249 xxxxxxxx",
    "last but one",
    "last",
  ]);
  expect((await stat(path)).size).toBeLessThan(1000);
});
